/*
 * Evaluates the surface normal at (u, v) times a fixed direction. Where no normal is found, (1, 0,
 * 0) takes its place, so the result is the direction's first component.
 */
#include "pelmora/characteristic/VekEquationNormalToSurface.h"

#include "VekMathNormal.h"
#include "VekReportIf.h"

double VekEquationNormalToSurface::Eval(const double& u, const double& v) const {
  if (VekReportIf(!normal_)) return 0;
  VekMathVector normal;
  return (normal_->EvalNormal(normal, u, v) ? normal : VekMathVector(1, 0, 0)) * direction_;
}

VekMathFunctionXY* VekEquationNormalToSurface::Duplicate() const {
  // The copy uses the same normal_ object.
  return new VekEquationNormalToSurface(configuration_.Get(), normal_, direction_);
}
