#pragma once

#include <memory>

#include "pelmora/blend/VekSurTo2DMapping.h"

class VekMathFunctionXY;

// A mapping whose plane is deformed: x, y become forward[0](x, y), forward[1](x, y); the other two functions lead back.
// Both pairs are borrowed. Either may be missing: a call that needs it then raises an input error.
class VekSurTo2DCompositionMapping : public VekSurTo2DMapping {
 public:
  VekSurTo2DCompositionMapping(VekGeoFactory* factory, const VekSurface* surface,
                               std::unique_ptr<const VekSurTo2DMapping> first,
                               const VekMathFunctionXY* const forward[2], const VekMathFunctionXY* const back[2]);
  using VekSurTo2DMapping::Eval;
  using VekSurTo2DMapping::InvEval;
  unsigned char Eval(double u, double v, double& x, double& y, double& dxdu, double& dxdv, double& dydu,
                     double& dydv) const override;
  unsigned char InvEval(double x, double y, double& u, double& v, double& dudx, double& dudy, double& dvdx,
                        double& dvdy) const override;

 private:
  const std::unique_ptr<const VekSurTo2DMapping> first_;
  const VekMathFunctionXY *const forward_[2], *const back_[2];
};
