#pragma once

#include "VekMathDirection.h"
#include "VekMathFunctionXY.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekMathNormal;

// N(u, v) * D with the unit normal of a surface: it vanishes along the silhouette in the direction D. Where the surface
// has no normal, (1, 0, 0) is used. Borrows the evaluator of normals.
class PELMORA_EXPORT VekEquationNormalToSurface : public VekMathFunctionXY {
 public:
  VekEquationNormalToSurface(VekSoftwareConfiguration* configuration, const VekMathNormal* normal,
                             const VekMathDirection& direction)
      : direction_(direction), configuration_(configuration), normal_(normal) {}
  const char* IsA() const override { return "VekEquationNormalToSurface"; }
  using VekMathFunctionXY::Eval;
  double Eval(const double& u, const double& v) const override;
  VekMathFunctionXY* Duplicate() const override;

 private:
  VekMathDirection direction_;
  VekConfigurationRef configuration_;
  const VekMathNormal* normal_;
};
