#include "pelmora/characteristic/VekEquationNormalToSurface.h"

#include <cstring>

#include "VekMathNormal.h"
#include "VekReportIf.h"

bool VekEquationNormalToSurface::IsAKindOf(const char* name) const {
  return std::strcmp(name, IsA()) == 0 || VekMathFunctionXY::IsAKindOf(name);
}

double VekEquationNormalToSurface::Eval(const double& u, const double& v) const {
  if (VekReportIf(!normal_)) return 0;
  VekMathVector normal;
  return (normal_->EvalNormal(normal, u, v) ? normal : VekMathVector(1, 0, 0)) * direction_;
}

VekMathFunctionXY* VekEquationNormalToSurface::Duplicate() const {
  return new VekEquationNormalToSurface(configuration_.Get(), normal_, direction_);
}
