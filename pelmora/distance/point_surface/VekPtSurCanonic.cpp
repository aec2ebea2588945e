/*
 * Finds the places of a plane, or of a surface that has an axis, that are nearest to a point or
 * are its projections. The constructor and each run read the surface's frame, with an origin and
 * three directions, and its parameter limits in ascending order. RunOperator then chooses by
 * surface type: a plane is solved by one static function that works on its arguments alone, other
 * canonical surfaces go to RunOnTurned. Results are added as solutions, with isAnInteriorSolution_
 * telling whether the limits left the foot of the perpendicular in place.
 */
#include "pelmora/distance/VekPtSurCanonic.h"

#include <algorithm>
#include <cmath>

#include "VekCanonicalSurface.h"
#include "VekError.h"
#include "VekIdOf.h"
#include "VekOzmnull.h"
#include "VekPlane.h"
#include "VekReportIf.h"
#include "VekTimerOf.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekIsGiven.h"

VekPtSurCanonic::VekPtSurCanonic(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                 const VekMathPoint& point, const VekSurface* surface, VekError** errorOut)
    : VekPtSur(factory, configuration, point, surface, false) {
  if (errorOut) *errorOut = nullptr;
  try {
    ReadFrame();
  } catch (VekError::ThrowSmartPtr& caught) {
    // Without errorOut the exception goes on to the caller; with it, the error is detached into
    // errorOut and construction completes.
    if (!errorOut) throw;
    *errorOut = caught.Detach();
  }
}

VekPtSurCanonic::~VekPtSurCanonic() = default;

const VekString* VekPtSurCanonic::GetOperatorId() { return VekIdOf<"VekPtSurCanonic">(); }
VekGeoOpTimer* VekPtSurCanonic::GetTimer() { return VekTimerOf<"VekPtSurCanonic">(); }

void VekPtSurCanonic::ReadFrame() {
  // Returning here leaves the frame and the ordered limits unread, so RunOperator tests
  // basicSurface_ before it uses them.
  if (!basicSurface_) return VekOzmnull();
  if (basicSurface_->IsATypeOf(VekPlane::kType)) {
    const auto* plane = static_cast<const VekPlane*>(basicSurface_);
    plane->GetAxis(o_, d1_, d2_);
    d3_ = d1_ ^ d2_;
    // Moves the origin to the point where both parameters are 0, so that ProjectOnPlane gets a
    // parameter by one division, with no shift to add.
    o_ = o_ + d1_ * plane->GetMap(1).b + d2_ * plane->GetMap(2).b;
  } else if (basicSurface_->IsATypeOf(VekCanonicalSurface::kType)) {
    VekMathAxis axis;
    static_cast<const VekCanonicalSurface*>(basicSurface_)->GetAxis(axis);
    o_ = axis.GetOrigin();
    axis.GetDirections(d1_, d2_, d3_);
  }
  SetLimits(limits_);
}

void VekPtSurCanonic::SetLimits(const VekSurLimits& limits) {
  VekPtSur::SetLimits(limits);
  limits_.GetExtremities(uMin_, vMin_, uMax_, vMax_);
  // RunOnTurned passes these on as low and high to std::clamp, which is undefined when low exceeds
  // high.
  if (uMin_ > uMax_) std::swap(uMin_, uMax_);
  if (vMin_ > vMax_) std::swap(vMin_, vMax_);
}

int VekPtSurCanonic::RunOperator() {
  ResetSolutions();
  isAnInteriorSolution_ = true;
  if (VekReportIf(!VekIsGiven(surface_) || !basicSurface_)) return 0;
  if (limits_.IsEmpty()) return 0;
  ReadFrame();  // the surface may have moved since the last run
  if (basicSurface_->IsATypeOf(VekPlane::kType))
    RunOnPlane();
  else if (basicSurface_->IsATypeOf(VekCanonicalSurface::kType))
    RunOnTurned();
  return 0;
}

void VekPtSurCanonic::RunOnPlane() {
  const auto* plane = static_cast<const VekPlane*>(basicSurface_);
  const double scales[2] = {1 / plane->GetMap(1).unit, 1 / plane->GetMap(2).unit};
  double squareDistance, uv[2];
  int signature;
  if (ProjectOnPlane(point_, o_, d1_, d2_, d3_, limits_, *tolerance_, distanceBoundMode_, ProjMode, InteriorSol,
                     GetReach(), scales, isAnInteriorSolution_, squareDistance, signature, uv))
    AddSolution(surface_->CreateParam(uv[0], uv[1]), squareDistance, signature);
}

// The outputs are written even when this returns false. Example: with a scale of 2, an offset of
// 12 along d1 gives parameter 6; limits 0 to 4 cut it to 4, which moves the place by (6 - 4) * 2 =
// 4. If d2 stays within its limits and the height is 3, squareDistance is 9 + 16 = 25.
bool VekPtSurCanonic::ProjectOnPlane(const VekMathPoint& p, const VekMathPoint& origin, const VekMathVector& d1,
                                     const VekMathVector& d2, const VekMathVector& normal, const VekSurLimits& limits,
                                     const VekTolerance& tolerance, bool distanceBoundMode, bool projMode,
                                     bool interiorSol, double maxDistance, const double scales[2], bool& interior,
                                     double& squareDistance, int& signature, double uv[2]) {
  interior = true;
  uv[0] = uv[1] = squareDistance = 0;
  signature = 0;
  const VekMathVector offset = p - origin;
  const double height = offset * normal;
  // The height is the least distance to the whole plane, so beyond the bound no limits can help.
  if (!std::isfinite(height) || (distanceBoundMode && std::fabs(height) > maxDistance)) return false;

  double low[2], high[2], excess = 0;
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  const double found[2] = {offset * d1 / scales[0], offset * d2 / scales[1]};
  for (int k = 0; k < 2; ++k) {
    if (low[k] > high[k]) std::swap(low[k], high[k]);
    uv[k] = found[k];
    // A value that is outside by rounding only is kept.
    const double noise = (std::fabs(found[k]) + tolerance.Scale()) * tolerance.RelativeEpsilon();
    // The value is kept unclamped, so a parameter may lie beyond its limit by up to noise.
    if (found[k] >= low[k] - noise && found[k] <= high[k] + noise) continue;
    interior = false;
    uv[k] = std::clamp(found[k], low[k], high[k]);
    const double moved = (found[k] - uv[k]) * scales[k];
    excess += moved * moved;
  }
  squareDistance = height * height + excess;
  if (interior) {
    // Only an uncut foot gets a side; a place moved to a limit keeps signature 0.
    signature = GetSide(height, tolerance.Epsg());
    return true;
  }
  // A projection accepts a limit in place of the foot only if the shift within the plane, compared
  // as squares, is within the resolution.
  if (projMode) return excess <= tolerance.SquareResolution();
  return !interiorSol && !(distanceBoundMode && squareDistance > maxDistance * maxDistance);
}
