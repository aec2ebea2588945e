/*
 * Turns two surface tangents into an orthonormal frame of their plane and keeps two mutually
 * inverse matrices, which carry parameter steps into frame coordinates and back.
 */
#include "pelmora/framework/VekSurfaceTangentFrame.h"

#include "VekOzmnull.h"
#include "VekSurface.h"

VekSurfaceTangentFrame::VekSurfaceTangentFrame(const VekSurface* surface, const VekSurParam& param)
    : surface_(surface) {
  SetParam(param);
}

VekSurfaceTangentFrame::VekSurfaceTangentFrame(const VekMathVector& su, const VekMathVector& sv) : su_(su), sv_(sv) {
  SetTangents();
}

void VekSurfaceTangentFrame::SetParam(const VekSurParam& param) {
  if (!surface_) return VekOzmnull();
  surface_->EvalFirstDeriv(param, su_, sv_);
  SetTangents();
}

void VekSurfaceTangentFrame::SetTangents() {
  const double l1 = su_.Norm();
  e1_ = su_ / l1;
  const double along = sv_ * e1_;
  const VekMathVector across = sv_ - along * e1_;
  const double l2 = across.Norm();
  e2_ = across / l2;
  // The columns are the tangents as seen in the frame: su = (2, 0, 0) and sv = (3, 4, 0) give l1 =
  // 2, along = 3 and l2 = 4, so the step (1, 1) becomes (5, 4).
  toFrame_.SetCoef(l1, along, 0, l2);
  toParams_.SetCoef(1 / l1, -along / (l1 * l2), 0, 1 / l2);
}

void VekSurfaceTangentFrame::GetDotProducts(const VekMathVector& v, double ab[2]) const {
  ab[0] = v * e1_;
  ab[1] = v * e2_;
}

// A part of v along the normal drops out in the dot products, so the result belongs to the
// projection of v onto the tangent plane.
void VekSurfaceTangentFrame::GetParamDirection(const VekMathVector& v, double uv[2]) const {
  GetDotProducts(v, uv);
  ApplyInverseMetric(uv, uv);
}

void VekSurfaceTangentFrame::ApplyInverseMetric(const double ab[2], double uv[2]) const {
  (toParams_ * VekMathVector2D(ab)).GetCoord(uv);
}

void VekSurfaceTangentFrame::ApplyMetric(const double uv[2], double ab[2]) const {
  (toFrame_ * VekMathVector2D(uv)).GetCoord(ab);
}

void VekSurfaceTangentFrame::GetTangentVector(const double ab[2], VekMathVector& v) const {
  v = ab[0] * e1_ + ab[1] * e2_;
}
