/*
 * Moves an angle by whole turns towards a range and snaps it to a bound that it nearly meets. The
 * variants for cones and spheres take the range from limits, given or the surface's own, and
 * convert it from parameters to natural angles first.
 */
#include "pelmora/intersection/TransformAngleToWithinRange.h"

#include <algorithm>
#include <cmath>

#include "VekCone.h"
#include "VekMathConstants.h"
#include "VekOzmnull.h"
#include "VekSphere.h"
#include "VekTolerance.h"

bool TransformAngleToWithinRange(VekSoftwareConfiguration*, const VekTolerance& tolerance, double low, double high,
                                 double& angle) {
  const double given = angle;
  // Uses the angle as given, so the margins do not change while the angle is moved.
  const auto getMargin = [&](double bound) {
    return std::max(std::fabs(bound), std::fabs(given)) * VekGetDefaultTolerance().RelativeEpsilon() +
           tolerance.AngleEpsilon();
  };
  // Whole turns are rounded: an angle that lies on a bound after them must not make one more.
  const double nearLow = getMargin(low), nearHigh = getMargin(high);
  // With low = 0 and margins left aside, -7 needs ceil(7 / 6.283) = 2 turns and becomes 5.566. If
  // the range is narrower than a turn, the result may lie beyond high.
  if (angle < low - nearLow)
    angle += std::ceil((low - nearLow - angle) / Vek2PI) * Vek2PI;
  else if (angle > high + nearHigh)
    angle -= std::ceil((angle - high - nearHigh) / Vek2PI) * Vek2PI;
  if (std::fabs(angle - low) <= nearLow)
    angle = low;
  else if (std::fabs(angle - high) <= nearHigh)
    angle = high;
  // An exact comparison: snapping by a rounding error alone also counts as a change.
  return angle != given;
}

namespace {

bool Transform(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
               const VekCanonicalSurface* surface, const VekSurLimits* limits, double& angle) {
  if (!surface) {
    VekOzmnull();
    return false;
  }
  double low[2], high[2];
  (limits ? *limits : surface->GetLimits()).GetExtremities(low[0], low[1], high[0], high[1]);
  // The limits are in surface parameters while the angle is in radians, so the first parameter's
  // bounds are converted before they are compared.
  const VekSurNaturalMap& map = surface->GetMap(1);
  return TransformAngleToWithinRange(configuration, tolerance, map.ToNatural(low[0]), map.ToNatural(high[0]), angle);
}

}  // namespace

bool TransformAngleToWithinConeRange(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                                     VekCone* cone, const VekSurLimits& limits, double& angle) {
  return Transform(configuration, tolerance, cone, &limits, angle);
}
bool TransformAngleToWithinConeRange(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                                     VekCone* cone, double& angle) {
  return Transform(configuration, tolerance, cone, nullptr, angle);
}
bool TransformAngleToWithinSphereRange(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                                       VekSphere* sphere, const VekSurLimits& limits, double& angle) {
  return Transform(configuration, tolerance, sphere, &limits, angle);
}
bool TransformAngleToWithinSphereRange(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                                       VekSphere* sphere, double& angle) {
  return Transform(configuration, tolerance, sphere, nullptr, angle);
}
