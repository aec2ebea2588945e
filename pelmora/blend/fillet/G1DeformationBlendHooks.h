#pragma once

#include <memory>

#include "VekBlendSide.h"
#include "VekConnectEquation.h"
#include "VekConnectInterpol.h"
#include "VekMathIntervalND.h"

class VekMathFunctionX;

// The functions that the deformation at smooth boundaries needs from each kind of blend. The supports may be others
// than those of the blend at hand: the same blend goes on beyond the boundary.
class G1DeformationBlendHooks {
 public:
  virtual ~G1DeformationBlendHooks() = default;
  virtual double GetRadius(const double* row) const = 0;  // of a section
  // The radius by the place on the spine; null when it does not vary.
  virtual const VekMathFunctionX* GetRadiusLaw() const { return nullptr; }
  virtual std::unique_ptr<VekConnectEquation> CreateEquation(const VekBlendSide* sides) const = 0;
  virtual std::unique_ptr<VekConnectInterpol> CreateInterpolator(const VekBlendSide* sides,
                                                                 VekConnectEquation& equation,
                                                                 const VekMathIntervalND& domain) const = 0;
};
