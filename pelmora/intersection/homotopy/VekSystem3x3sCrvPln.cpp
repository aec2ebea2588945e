/*
 * Sets up three equations in three unknowns for the points where a curve meets a plane shifted by
 * a radius along its normal: the constructor reads the plane's frame and the curve's coordinate
 * functions once, and Eval turns them into residuals and, if asked, slopes.
 */
#include "pelmora/intersection/VekSystem3x3sCrvPln.h"

#include "VekCurve.h"
#include "VekMathFunctionX.h"
#include "VekMathNxNFullMatrix.h"
#include "VekOzmnull.h"
#include "VekPlane.h"

VekSystem3x3sCrvPln::VekSystem3x3sCrvPln(VekSoftwareConfiguration* configuration, const VekSurface* plane,
                                         const VekCurve* curve, const double& radius, const VekTolerance& tolerance)
    : VekOffsetMeetingSystem(configuration, tolerance, 3), radius_(radius), normal_(1, 0, 0) {
  if (!plane || !curve || !plane->GetBasicSurface()->IsATypeOf(VekPlane::kType)) {
    complete_ = false;
    VekOzmnull();
    return;
  }
  const VekSurParam start = plane->CreateParam(0, 0);
  origin_ = plane->EvalPoint(start);
  plane->EvalFirstDeriv(start, first_, second_);
  plane->EvalNormal(start, normal_);
  curve->GetEquation(curve_[0], curve_[1], curve_[2]);
}

void VekSystem3x3sCrvPln::Eval(const double* x, double* f, VekMathNxNFullMatrix* J) {
  if (!curve_[0] || !curve_[1] || !curve_[2]) return VekOzmnull();
  // x[0] is the curve's parameter; x[1] and x[2] count steps along the plane's two first
  // derivatives from its point at (0, 0).
  const VekMathPoint onPlane = origin_ + first_ * x[1] + second_ * x[2] + normal_ * radius_;
  for (int k = 0; k < 3; ++k) {
    f[k] = onPlane[k] - curve_[k]->Eval(x[0]);
    if (!J) continue;
    J->SetCoef(k, 0, -curve_[k]->EvalFirstDeriv(x[0]));
    J->SetCoef(k, 1, first_[k]);
    J->SetCoef(k, 2, second_[k]);
  }
}
