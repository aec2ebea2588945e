#include "pelmora/intersection/IsPointOnBorder.h"

#include <algorithm>
#include <cmath>

#include "VekGeoFactory.h"
#include "VekMathIntervalND.h"
#include "VekMathPoint.h"
#include "VekOzmnull.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"

bool IsPointOnBorder(VekSoftwareConfiguration*, const VekMathIntervalND& domain, const double* point, int* sides,
                     double tolerance, double, VekSurface* const*) {
  const double epsilon = VekGetDefaultTolerance().RelativeEpsilon();
  bool isOnBorder = false;
  for (int i = 0; i < domain.GetDimension(); ++i) {
    const auto isNear = [&](double bound) {
      return std::fabs(point[i] - bound) <= std::max(std::fabs(bound), std::fabs(point[i])) * epsilon + tolerance;
    };
    sides[i] = isNear(domain.GetMax(i)) ? 1 : isNear(domain.GetMin(i)) ? -1 : 0;
    isOnBorder |= sides[i] != 0;
  }
  return isOnBorder;
}

uchar VekIntersectionSurSurGen::IsPointOnBorder3D(VekSoftwareConfiguration*, VekGeoFactory* factory,
                                                  VekSurface* const surfaces[2], const VekMathIntervalND& domain,
                                                  const double* uvrs, int sides[4], double distances[4],
                                                  double distance) {
  if (domain.GetDimension() != 4) return 0;
  if (!factory || !surfaces[0] || !surfaces[1]) {
    VekOzmnull();
    return 0;
  }
  const double near = distance * factory->GetToleranceObject().Scale();
  uchar isOnAny = 0;
  for (int k = 0; k < 4; ++k) {
    const VekSurface& surface = *surfaces[k / 2];
    const double u = uvrs[k & 2], v = uvrs[(k & 2) + 1];
    const VekMathPoint place = surface.EvalPoint(surface.CreateParam(u, v));
    const auto measure = [&](double bound) {
      return place.DistanceTo(surface.EvalPoint(k % 2 ? surface.CreateParam(u, bound) : surface.CreateParam(bound, v)));
    };
    const double low = measure(domain.GetMin(k)), high = measure(domain.GetMax(k));
    const bool isLow = low <= near || (high > near && low < high);
    distances[k] = isLow ? -low : high;
    sides[k] = std::min(low, high) > near ? 0 : isLow ? -1 : 1;
    isOnAny |= sides[k] != 0;
  }
  return isOnAny;
}
