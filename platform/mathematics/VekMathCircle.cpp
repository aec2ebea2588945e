/*
 * Converts between points in space and parameters of a circle. Points are split into components
 * along the two directions, atan2 turns these into an angle, and scale and shift turn that into a
 * parameter. Since such a parameter is known only up to whole periods, Project reduces it to one
 * turn, while GetParam has LocateInRange list the values that fall within a range.
 */
#include "VekMathCircle.h"

#include <algorithm>

#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekTolerance.h"

VekMathCircle::VekMathCircle(const VekMathPoint& centre, const VekMathVector& first, const VekMathVector& second,
                             double radius, double scale, double shift)
    : center_(centre), radius_(radius), scale_(scale), shift_(shift) {
  VekMathPlane(centre, first, second).GetDirections(first_, second_);
}

VekMathCircle* VekMathCircle::Clone() const { return new VekMathCircle(*this); }

int VekMathCircle::IsATypeOf(unsigned type) const { return type == kCircle; }

VekMathPoint VekMathCircle::EvalPoint(double t) const {
  const double angle = ConvertParamToAngle(t);
  return center_ + (first_ * std::cos(angle) + second_ * std::sin(angle)) * radius_;
}

VekMathPlane VekMathCircle::GetPlane() const { return {center_, first_, second_}; }

// A negative scale reverses the direction of travel, yet the period must stay positive.
double VekMathCircle::GetPeriod() const { return Vek2PI / std::fabs(scale_); }

int VekMathCircle::Project(const VekMathPoint& p, double& t, double tolerance) const {
  const VekMathVector offset = p - center_;
  const double x = offset * first_, y = offset * second_;
  // Without a tolerance, the rounding error of a point computed on the axis.
  const double axis = std::max(tolerance, VekHardTol(1e-10) + 1e-12 * radius_);
  // Near the axis the angle is meaningless, so t keeps its old value.
  if (x * x + y * y <= axis * axis) return 0;
  const double period = GetPeriod(), any = ConvertAngleToParam(std::atan2(y, x));
  // Floor also lifts negative values: with period 10, -3 becomes 7.
  t = any - period * std::floor(any / period);
  if (t >= period) t = 0;  // just below 0, the sum rounds up to a full turn
  return 1;
}

int VekMathCircle::GetParam(const VekMathPoint& p, double low, double high, double tolerance, const VekTolerance& model,
                            double* t) const {
  const VekMathVector offset = p - center_;
  const double x = offset * first_, y = offset * second_, z = offset * (first_ ^ second_);
  const double radial = std::sqrt(x * x + y * y) - radius_, reach = std::max(tolerance, model.MinLength());
  // Combines the gaps in and across the plane; the negated test also rejects NaN.
  if (!(radial * radial + z * z <= reach * reach)) return 0;
  return LocateInRange(ConvertAngleToParam(std::atan2(y, x)), low, high, reach, t);
}

int VekMathCircle::LocateInRange(double any, double low, double high, double tolerance, double* t) const {
  const double period = GetPeriod();
  // No more than a quarter turn, also on a circle that is smaller than the tolerance.
  const double margin = std::min(0.25 * period, tolerance / std::fabs(radius_ * scale_));
  int n = 0;
  // The first turn that reaches the widened range: for period 10, range 0 to 10, margin 0.1 and
  // any = 10 it is -1, giving 0 and then 10.
  double turn = std::ceil((low - margin - any) / period);
  for (; n < 2 && any + turn * period <= high + margin; ++turn)
    t[n++] = std::min(std::max(any + turn * period, low), high);
  return n;
}
