#pragma once

#include "VekMathAxis.h"
#include "pelmora/blend/VekSurTo2DMapping.h"

// A plane seen along the third direction of an axis system. An input error when it is seen edge-on or from behind, an
// internal one for other surfaces.
class VekSurTo2DPlanarMapping : public VekSurTo2DMapping {
 public:
  VekSurTo2DPlanarMapping(VekGeoFactory* factory, const VekSurface* surface, const VekSurLimits* limits,
                          const VekMathAxis& axis);
  using VekSurTo2DMapping::Eval;
  using VekSurTo2DMapping::InvEval;
  unsigned char Eval(double u, double v, double& x, double& y, double& dxdu, double& dxdv, double& dydu,
                     double& dydv) const override;
  unsigned char InvEval(double x, double y, double& u, double& v, double& dudx, double& dudy, double& dvdx,
                        double& dvdy) const override;
  unsigned char ComputeImage(VekMathInterval2D& image) const override;

 private:
  double origin_[2], slopes_[2][2];  // the image of u = v = 0, and its derivatives by u and v
};
