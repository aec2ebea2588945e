/*
 * Combines the gaps along both axes: gaps of 3 and 4 give 5.
 */
#include "VekMathInterval2D.h"

double VekMathInterval2D::DistanceTo(double x, double y) const {
  const double dx = std::max({x_.GetMin() - x, 0.0, x - x_.GetMax()});
  const double dy = std::max({y_.GetMin() - y, 0.0, y - y_.GetMax()});
  return std::sqrt(dx * dx + dy * dy);
}
