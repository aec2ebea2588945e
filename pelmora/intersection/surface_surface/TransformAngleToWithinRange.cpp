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
  const auto isOn = [&](double bound) {
    const double margin = std::max(std::fabs(bound), std::fabs(given)) * VekGetDefaultTolerance().RelativeEpsilon();
    return std::fabs(given - bound) <= margin + tolerance.AngleEpsilon();
  };
  if (isOn(low))
    angle = low;
  else if (isOn(high))
    angle = high;
  else if (angle < low)
    angle += std::ceil((low - angle) / Vek2PI) * Vek2PI;
  else if (angle > high)
    angle -= std::ceil((angle - high) / Vek2PI) * Vek2PI;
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
