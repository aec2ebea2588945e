#pragma once

#include "VekMathCleverInterpol.h"

class VekReflectPlane;

// Turns a marched reflect line into arcs of the parameter plane. Errors are distances on the surface.
class VekReflectCurveInterpol : public VekMathCleverInterpol {
 public:
  VekReflectCurveInterpol(const VekReflectPlane& plane, const VekMathIntervalND& domain, double tolerance);

 protected:
  using VekMathCleverInterpol::Get3DPosition;
  using VekMathCleverInterpol::Quality;
  double Quality(const double* X) override { return GetSquareSpaceError(X); }
  void Get3DPosition(const double* X, VekMathPoint& point) override;

 private:
  const VekReflectPlane& plane_;
};
