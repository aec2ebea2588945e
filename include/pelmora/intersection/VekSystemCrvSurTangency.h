#pragma once

#include "VekMathSystem.h"

class VekMathFunctionX;
class VekMathFunctionXY;

// The equations for places where the distance between a surface S(u, v) and a curve C(t) is stationary: C(t) lies on
// the normal at S(u, v), and the curve is parallel to the tangent plane. Unknowns: u, v, t. Places where the curve
// touches the surface are roots, too. Borrows the functions.
class PELMORA_EXPORT VekSystemCrvSurTangency : public VekMathSystem {
 public:
  VekSystemCrvSurTangency(VekSoftwareConfiguration* configuration, const VekMathFunctionXY* surfaceX,
                          const VekMathFunctionXY* surfaceY, const VekMathFunctionXY* surfaceZ,
                          const VekMathFunctionX* curveX, const VekMathFunctionX* curveY,
                          const VekMathFunctionX* curveZ, const VekTolerance& tolerance,
                          const VekMathAttrList* attributes);
  void Eval(const double* x, double* f) override;
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override;

 private:
  const VekMathFunctionXY* surface_[3];
  const VekMathFunctionX* curve_[3];
};
