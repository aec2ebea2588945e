/*
 * Gives the directrix of a tabulated cylinder to the swept search as a profile that is moved, not
 * turned. The constructor takes the directrix when the basic surface has the right type, and
 * ReadProfile, called by the base class during a run, sets it in a frame whose third axis is the
 * cylinder's direction. Without a directrix no profile is set, and the run ends without solutions.
 */
#include "pelmora/distance/VekPtSurTabCyl.h"

#include "VekCurve.h"
#include "VekIdOf.h"
#include "VekMathAxis.h"
#include "VekReportIf.h"
#include "VekTabulatedCylinder.h"
#include "VekTimerOf.h"
#include "VekTolerance.h"

VekPtSurTabCyl::VekPtSurTabCyl(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                               const VekMathPoint& point, const VekSurface* surface)
    : VekPtSurSwept(factory, configuration, point, surface) {
  if (VekReportIf(!basicSurface_ || !basicSurface_->IsATypeOf(VekTabulatedCylinder::kType))) return;
  directrix_ = static_cast<const VekTabulatedCylinder*>(basicSurface_)->GetProfile();
}

VekPtSurTabCyl::~VekPtSurTabCyl() = default;

void VekPtSurTabCyl::ReadProfile() {
  if (!directrix_) return;
  VekMathVector direction, first, second;
  static_cast<const VekTabulatedCylinder*>(basicSurface_)->GetDirection(direction);
  VekMathFrameOf(direction, first, second);
  // Near the directrix, so that coordinates in the frame keep their digits.
  SetProfile(directrix_, VekMathAxis(directrix_->EvalPoint(directrix_->GetStartLimit()), first, second, direction),
             false);
}

const VekString* VekPtSurTabCyl::GetOperatorId() { return VekIdOf<"VekPtSurTabCyl">(); }
VekGeoOpTimer* VekPtSurTabCyl::GetTimer() { return VekTimerOf<"VekPtSurTabCyl">(); }

void VekPtSurTabCyl::SetLimits(const VekSurLimits& limits) {
  VekPtSurSwept::SetLimits(limits);
  if (!surface_ || limits.IsEmpty()) return;
  const VekSurLimits maximal = surface_->GetMaxLimits();
  // Limits that stick out by no more than Epsg are cut back to the maximal ones. Those farther out
  // stay as given.
  if (!maximal.IsContaining(limits) && maximal.IsContaining(limits, tolerance_->Epsg()))
    limits_.SetToIntersection(maximal);
}
