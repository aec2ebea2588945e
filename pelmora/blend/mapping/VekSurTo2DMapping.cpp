/*
 * Supplies the base of the mappings with its shorter overloads and a default image. The short
 * forms of Eval and InvEval end in those with four separate derivatives and drop what the caller
 * did not ask for. A nonzero result of InvEval means failure, and the forms that fill a surface
 * parameter then leave it untouched.
 */
#include "pelmora/blend/VekSurTo2DMapping.h"

#include <algorithm>

#include "VekMathInterval2D.h"
#include "VekMathVector2D.h"
#include "VekReportIf.h"
#include "VekSurface.h"

VekSurTo2DMapping::VekSurTo2DMapping(VekGeoFactory* factory, const VekSurface* surface, const VekSurLimits* limits,
                                     VekMappingValidity validity)
    : VekOzmOperator(factory), surface_(surface), validity_(validity) {
  // Without a surface the limits keep their default, and the InvEval that needs CreateParam has to
  // test surface_ again.
  if (VekReportIf(!surface)) return;
  limits_ = limits ? *limits : surface->GetLimits();
}

VekSurTo2DMapping::~VekSurTo2DMapping() = default;

VEK_CLASS_RECORD(VekSurTo2DMapping, VekOzmOperator)

unsigned char VekSurTo2DMapping::Eval(double u, double v, double& x, double& y) const {
  double slopes[4];
  return Eval(u, v, x, y, slopes[0], slopes[1], slopes[2], slopes[3]);
}

unsigned char VekSurTo2DMapping::InvEval(double x, double y, double& u, double& v) const {
  double slopes[4];
  return InvEval(x, y, u, v, slopes[0], slopes[1], slopes[2], slopes[3]);
}

unsigned char VekSurTo2DMapping::Eval(const VekSurParam& param, double& x, double& y, double& dxdu, double& dxdv,
                                      double& dydu, double& dydv) const {
  return Eval(param.GetParamU(), param.GetParamV(), x, y, dxdu, dxdv, dydu, dydv);
}

unsigned char VekSurTo2DMapping::Eval(const VekSurParam& param, double& x, double& y) const {
  return Eval(param.GetParamU(), param.GetParamV(), x, y);
}

unsigned char VekSurTo2DMapping::InvEval(double x, double y, VekSurParam& param, VekMathVector2D& dx,
                                         VekMathVector2D& dy) const {
  double u, v, slopes[4];
  const unsigned char failed = surface_ ? InvEval(x, y, u, v, slopes[0], slopes[1], slopes[2], slopes[3]) : 1;
  if (failed) return failed;
  param = surface_->CreateParam(u, v);
  // The slopes arrive row by row, u before v. They are regrouped so that dx holds the derivatives
  // of u and v by x, and dy those by y.
  dx = VekMathVector2D(slopes[0], slopes[2]), dy = VekMathVector2D(slopes[1], slopes[3]);
  return failed;
}

unsigned char VekSurTo2DMapping::InvEval(double x, double y, VekSurParam& param) const {
  VekMathVector2D dx, dy;
  return InvEval(x, y, param, dx, dy);
}

unsigned char VekSurTo2DMapping::ComputeImage(VekMathInterval2D& image) const {
  double u[2], v[2], x[4], y[4];
  limits_.GetExtremities(u[0], v[0], u[1], v[1]);
  // k % 2 picks u and k / 2 picks v, so the corners come as (u0, v0), (u1, v0), (u0, v1), (u1,
  // v1).
  for (int k = 0; k < 4; ++k) Eval(u[k % 2], v[k / 2], x[k], y[k]);
  const auto [x0, x1] = std::minmax_element(x, x + 4);
  const auto [y0, y1] = std::minmax_element(y, y + 4);
  // The box spans the images of the four corners, which is the exact extent for an affine mapping.
  image = VekMathInterval2D({*x0, *x1}, {*y0, *y1});
  return 0;
}
