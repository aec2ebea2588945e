/*
 * Maps a plane to the first two coordinates of an axis system by a fixed affine formula. The
 * constructor evaluates the plane at u = v = 0 and stores the point and the tangents in axis
 * coordinates, without the third one. Eval applies this matrix and InvEval its inverse, so neither
 * touches the surface again.
 */
#include "VekSurTo2DPlanarMapping.h"

#include "VekMathTransformation.h"
#include "VekPlane.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/framework/VekRaiseIntern.h"

VekSurTo2DPlanarMapping::VekSurTo2DPlanarMapping(VekGeoFactory* factory, const VekSurface* surface,
                                                 const VekSurLimits* limits, const VekMathAxis& axis)
    : VekSurTo2DMapping(factory, surface, limits, Exact) {
  constexpr double kLeastSine = 0.01;  // between the view and the plane
  if (!surface || !surface->GetBasicSurface()->IsATypeOf(VekPlane::kType))
    VekRaiseIntern(VekGeoOpeInternError::UnavalaibleImplementation, "VekSurTo2DPlanarMapping on Non Planar Surface");
  // A plane's tangents are the same everywhere, so one point is enough. Taking zero makes its
  // image the constant term of the formula.
  const VekSurParam zero = surface->CreateParam(0, 0);
  VekMathVector tangents[2], normal;
  surface->EvalFirstDeriv(zero, tangents[0], tangents[1]);
  surface->EvalNormal(zero, normal);
  // Written as a negation, the test refuses NaN too. For unit vectors, 0.01 asks for a view about
  // 0.6 degrees above the plane, which also keeps the determinant in InvEval from vanishing.
  if (!(axis.GetThirdDirection() * normal >= kLeastSine))
    VekRaiseInput(VekGeoOpeInputError::FailingCreation, "Due to inconsistent Input VekSurTo2DPlanarMapping");
  const VekMathTransformation toAxis(axis, VekMathAxis());
  const VekMathPoint origin = toAxis * surface->EvalPoint(zero);
  for (int k = 0; k < 2; ++k) {
    origin_[k] = origin[k];
    for (int i = 0; i < 2; ++i) slopes_[k][i] = (toAxis * tangents[i])[k];
  }
}

unsigned char VekSurTo2DPlanarMapping::Eval(double u, double v, double& x, double& y, double& dxdu, double& dxdv,
                                            double& dydu, double& dydv) const {
  dxdu = slopes_[0][0], dxdv = slopes_[0][1], dydu = slopes_[1][0], dydv = slopes_[1][1];
  x = origin_[0] + dxdu * u + dxdv * v, y = origin_[1] + dydu * u + dydv * v;
  return 0;
}

unsigned char VekSurTo2DPlanarMapping::InvEval(double x, double y, double& u, double& v, double& dudx, double& dudy,
                                               double& dvdx, double& dvdy) const {
  // With slopes {{2, 1}, {0, 4}} the determinant is 8, and an offset of (3, 4) from the origin
  // gives u = 0.5 * 3 - 0.125 * 4 = 1 and v = 0.25 * 4 = 1.
  const double area = slopes_[0][0] * slopes_[1][1] - slopes_[0][1] * slopes_[1][0];
  dudx = slopes_[1][1] / area, dudy = -slopes_[0][1] / area, dvdx = -slopes_[1][0] / area, dvdy = slopes_[0][0] / area;
  x -= origin_[0], y -= origin_[1];
  u = dudx * x + dudy * y, v = dvdx * x + dvdy * y;
  return 0;
}

unsigned char VekSurTo2DPlanarMapping::ComputeImage(VekMathInterval2D& image) const {
  VekSurTo2DMapping::ComputeImage(image);
  return 1;
}
