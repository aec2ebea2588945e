#pragma once

#include "VekMathPoint.h"
#include "VekOzmVirtual.h"

class VekMathFunctionX;
class VekMathFunctionXY;
class VekSoftwareConfiguration;

// The eleven integrands of mass properties over a surface, from one evaluation of it: volume, three first and six
// second moments, area. Borrows the functions.
class PELMORA_EXPORT VekMathVectorMass : public VekOzmVirtual {
 public:
  static constexpr int kSize = 11;
  // `outer` gives the outer parameter along the region's border. Not surfacic: moments of the volume below the surface;
  // surfacic: moments of the surface itself.
  VekMathVectorMass(VekSoftwareConfiguration*, const VekMathFunctionXY* X, const VekMathFunctionXY* Y,
                    const VekMathFunctionXY* Z, VekMathPoint mean, bool surfacic, const VekMathFunctionX* outer);
  void DecompositionAlongV();  // the outer parameter is u, the inner one v

  void Eval(double inner, double outer, double values[kSize]) const;
  const VekMathFunctionX* GetOuter() const { return outer_; }

 private:
  const VekMathFunctionXY* S_[3];
  VekMathPoint mean_;
  bool surfacic_;
  const VekMathFunctionX* outer_;
  bool alongV_ = false;
};
