#include "VekOzmComputeAngleScaleSafe.h"

#include <cmath>

#include "VekTolerance.h"

double VekOzmComputeAngleScaleSafe(const VekTolerance& tolerance, double arcValue, double low, double width) {
  if (!(width > 0) || !std::isfinite(arcValue)) return arcValue;
  double value = arcValue - width * std::floor((arcValue - low) / width);
  const double epsilon = tolerance.Epsg();
  if (std::fabs(value - low) <= epsilon) value = low;
  // Just below the high end, or given there, where whole turns taken off lead to the low one.
  if (value >= low + width - epsilon || std::fabs(arcValue - low - width) <= epsilon) value = low + width;
  return value;
}

void VekOzmComputeAngleScaleSafe(const VekTolerance& tolerance, double arcValue, double low, double width,
                                 double& out) {
  out = VekOzmComputeAngleScaleSafe(tolerance, arcValue, low, width);
}
