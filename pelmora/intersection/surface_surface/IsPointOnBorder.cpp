/*
 * Decides whether a point in parameter space lies on the border of a domain, and on which side of
 * it. One test works on parameters, with a tolerance that depends on the configured level and, at
 * older levels, on the kind of surface; another measures distances in space. A helper for marching
 * drops tiny steps that would lead out over a border.
 */
#include "pelmora/intersection/IsPointOnBorder.h"

#include <algorithm>
#include <cmath>

#include "VekCone.h"
#include "VekGeoFactory.h"
#include "VekMathIntervalND.h"
#include "VekMathPoint.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekSoftwareConfiguration.h"
#include "VekSphere.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"

namespace {
constexpr char kSite[] = "IsPointOnBorder";  // of levels
}  // namespace

bool IsPointOnBorder(VekSoftwareConfiguration* configuration, const VekMathIntervalND& domain, const double* point,
                     int* sides, double tolerance, double, VekSurface* const* surfaces) {
  // Older levels compare strictly with a scaled tolerance; newer ones add the tolerance to a
  // rounding margin and include equality, so a point exactly on a bound counts even with tolerance
  // 0.
  const bool isRelative = GetOzmLevel(configuration, kSite) < VekOzmVersionLevel_IntersectionSurSurBorderTol;
  const double epsilon = VekGetDefaultTolerance().RelativeEpsilon();
  bool isOnBorder = false;
  for (int i = 0; i < domain.GetDimension(); ++i) {
    const double near = isRelative ? VekBorderTolerance(configuration, domain, point, tolerance, 1, surfaces, i) : 0;
    const auto isNear = [&](double bound) {
      if (isRelative) return std::fabs(point[i] - bound) < near;
      return std::fabs(point[i] - bound) <= std::max(std::fabs(bound), std::fabs(point[i])) * epsilon + tolerance;
    };
    // The upper bound is asked first and wins where the domain is so narrow that both are near.
    // The loop goes on after a hit, since sides is filled for every dimension.
    sides[i] = isNear(domain.GetMax(i)) ? 1 : isNear(domain.GetMin(i)) ? -1 : 0;
    isOnBorder |= sides[i] != 0;
  }
  return isOnBorder;
}

double VekBorderTolerance(VekSoftwareConfiguration* configuration, const VekMathIntervalND& domain, const double* point,
                          double factor, double extra, VekSurface* const* surfaces, int k) {
  // Point 50 in a domain from 0 to 20, with extra 1 and factor 0.001, gives (20 + 1) * 0.001 =
  // 0.021.
  const double whole = (std::min(std::fabs(point[k]), domain.GetMax(k) - domain.GetMin(k)) + extra) * factor;
  if (k > 3 || !surfaces || !surfaces[k / 2]) return whole;
  const VekSurface* const surface = surfaces[k / 2];
  const VekTolerance& tolerance = surface->GetToleranceObject();
  const int level = GetOzmLevel(configuration, kSite);
  const bool isAround = k % 2 == 0;
  if (surface->IsATypeOf(VekConeType) && isAround &&
      level >= VekOzmVersionLevel_UtilSurSurGen_IsPointOnB_ConeTreatment) {
    const auto* const cone = static_cast<const VekCone*>(surface);
    const double radius = std::fabs(cone->GetRadiusAt(point[k + 1]));
    // The same length in space is a larger angle on a smaller circle: half the radius doubles the
    // tolerance. Close to the apex this would grow without bound, so the general value serves
    // there.
    if (radius > tolerance.Epsg()) return cone->GetMap(1).unit * factor * extra / radius;
  }
  if (surface->IsATypeOf(VekSphereType) && level >= VekOzmVersionLevel_UtilSurSurGen_IsPointOnB_SphereTreatment) {
    if (!isAround) return factor;
    const auto* const sphere = static_cast<const VekSphere*>(surface);
    // The parallel shrinks with the cosine of the latitude. At 60 degrees the share is 0.5 and the
    // tolerance twice the factor; at a pole the general value takes over.
    const double share = std::cos(point[k + 1] / sphere->GetRadius());
    if (share > tolerance.RelativeEpsilon()) return factor / share;
  }
  return whole;
}

// Sets a step to 0 where the point is on a bound and the step leads outwards by less than Epsg.
// Longer steps and inward ones stay. The return value is the dimension, 4, not the number of steps
// changed.
int ClampStepAtBorders(const VekMathIntervalND& domain, const double* point, const VekTolerance& tolerance,
                       double* step) {
  constexpr int kDimension = 4;
  const double on = domain.Width() * tolerance.RelativeEpsilon(), least = tolerance.Epsg();
  for (int i = 0; i < kDimension; ++i)
    if ((std::fabs(point[i] - domain.GetMin(i)) < on && -least < step[i] && step[i] < 0) ||
        (std::fabs(point[i] - domain.GetMax(i)) < on && 0 < step[i] && step[i] < least))
      step[i] = 0;
  return kDimension;
}
int ClampStepAtBorders(VekSoftwareConfiguration*, const VekMathIntervalND& domain, const double* point,
                       const VekTolerance& tolerance, double* step) {
  return ClampStepAtBorders(domain, point, tolerance, step);
}

uchar VekIntersectionSurSurGen::IsPointOnBorder3D(VekSoftwareConfiguration*, VekGeoFactory* factory,
                                                  VekSurface* const surfaces[2], const VekMathIntervalND& domain,
                                                  const double* uvrs, int sides[4], double distances[4],
                                                  double distance) {
  // On this return and the next, sides and distances are left untouched.
  if (domain.GetDimension() != 4) return 0;
  if (!factory || !surfaces[0] || !surfaces[1]) {
    VekOzmnull();
    return 0;
  }
  const double near = distance * factory->GetToleranceObject().Scale();
  uchar isOnAny = 0;
  for (int k = 0; k < 4; ++k) {
    const VekSurface& surface = *surfaces[k / 2];
    // k & 2 is 0 for the first surface and 2 for the second, so u and v belong to the same surface
    // as k.
    const double u = uvrs[k & 2], v = uvrs[(k & 2) + 1];
    const VekMathPoint place = surface.EvalPoint(surface.CreateParam(u, v));
    const auto measure = [&](double bound) {
      return place.DistanceTo(surface.EvalPoint(k % 2 ? surface.CreateParam(u, bound) : surface.CreateParam(bound, v)));
    };
    const double low = measure(domain.GetMin(k)), high = measure(domain.GetMax(k));
    // The lower bound wins whenever it is near, also if the upper one is closer, as on a closed
    // surface where both are one place. With near = 0.01, low = 3 and high = 5 the distance is -3
    // and the side 0.
    const bool isLow = low <= near || (high > near && low < high);
    distances[k] = isLow ? -low : high;
    sides[k] = std::min(low, high) > near ? 0 : isLow ? -1 : 1;
    isOnAny |= sides[k] != 0;
  }
  return isOnAny;
}
