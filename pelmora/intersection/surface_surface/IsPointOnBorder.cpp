#include "pelmora/intersection/IsPointOnBorder.h"

#include <algorithm>
#include <cmath>

#include "VekMathIntervalND.h"
#include "VekTolerance.h"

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
