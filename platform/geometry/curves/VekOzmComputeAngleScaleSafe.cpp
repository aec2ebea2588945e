/*
 * Brings a value on a periodic range into one period and snaps it to an end that it nearly
 * reaches; a width that is not above 0 or a value that is not finite comes back unchanged.
 */
#include "VekOzmComputeAngleScaleSafe.h"

#include <cmath>
#include <initializer_list>

#include "VekTolerance.h"

double VekOzmComputeAngleScaleSafe(const VekTolerance& tolerance, double arcValue, double low, double width) {
  if (!(width > 0) || !std::isfinite(arcValue)) return arcValue;
  const double epsilon = tolerance.Epsg();
  // A value given at an end stays there, whichever turn the rounding suggests.
  for (const double end : {low, low + width})
    if (std::fabs(arcValue - end) <= epsilon) return end;
  // With low 0 and width 6, a value of 14 takes off floor(14 / 6) = 2 widths and gives 2; -1 has
  // floor -1 and gives 5.
  const double value = arcValue - width * std::floor((arcValue - low) / width);
  if (value <= low + epsilon) return low;
  if (value >= low + width - epsilon) return low + width;
  return value;
}

void VekOzmComputeAngleScaleSafe(const VekTolerance& tolerance, double arcValue, double low, double width,
                                 double& out) {
  out = VekOzmComputeAngleScaleSafe(tolerance, arcValue, low, width);
}
