#include "VekMathCircle.h"

#include <algorithm>
#include <limits>

#include "VekMathConstants.h"
#include "VekMathLine.h"
#include "VekMathPlane.h"
#include "VekMathVector2D.h"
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

double VekMathCircle::GetPeriod() const { return Vek2PI / std::fabs(scale_); }

int VekMathCircle::Project(const VekMathPoint& p, double& t, double tolerance) const {
  const VekMathVector offset = p - center_;
  const double x = offset * first_, y = offset * second_;
  // Without a tolerance, the rounding error of a point computed on the axis.
  const double axis = std::max(tolerance, VekHardTol(1e-10) + 1e-12 * radius_);
  if (x * x + y * y <= axis * axis) return 0;
  const double period = GetPeriod(), any = ConvertAngleToParam(std::atan2(y, x));
  t = any - period * std::floor(any / period);
  if (t >= period) t = 0;  // just below 0, the sum rounds up to a full turn
  return 1;
}

namespace {

double Clamp(double x, double low, double high) { return std::min(std::max(x, low), high); }

// The parameters of one point of the circle, given by any of them, in the range widened by `margin`: ascending, at most
// two, clamped into the range.
int ParametersInRange(double any, double period, double low, double high, double margin, double* t) {
  int n = 0;
  double turn = std::ceil((low - margin - any) / period);
  for (; n < 2 && any + turn * period <= high + margin; ++turn) t[n++] = Clamp(any + turn * period, low, high);
  return n;
}

// A common point as an arc length along a line, or as a pair of parameters.
struct Pair {
  double first, second;
};

// Sorts by the first parameter and writes out.
int WriteSorted(Pair* pairs, int n, double* first, double* second) {
  if (n == 2 && pairs[1].first < pairs[0].first) std::swap(pairs[0], pairs[1]);
  for (int i = 0; i < n; ++i) {
    first[i] = pairs[i].first;
    second[i] = pairs[i].second;
  }
  return n;
}

// A line as the circle sees it, for arc lengths s along it: height above the circle's plane and place in the plane.
class LineOverCircle {
 public:
  LineOverCircle(const VekMathCircle& circle, const VekMathLine& line) : radius_(circle.GetRadius()) {
    VekMathVector first, second;
    circle.GetDirections(first, second);
    const VekMathVector normal = first ^ second, start = line.GetOrigin() - circle.GetCenter(),
                        direction = line.GetDirection();
    place_ = {start * first, start * second};
    slide_ = {direction * first, direction * second};
    height_ = start * normal;
    rise_ = direction * normal;
  }

  // The arc lengths at which the line comes within `tolerance` of the circle: 0 to 2.
  int Meet(double tolerance, double* s) const {
    const double speed = slide_.Norm();
    if (std::fabs(rise_) > speed) {  // steep: near its crossing with the plane or nowhere
      s[0] = Approach(-height_ / rise_);
      return Gap(s[0]) <= tolerance;
    }
    const double foot = -(place_ * slide_) / (speed * speed), axisGap = std::fabs(place_ ^ slide_) / speed;
    const double half = axisGap < radius_ ? std::sqrt((radius_ - axisGap) * (radius_ + axisGap)) / speed : 0;
    if (std::fabs(axisGap - radius_) <= tolerance) {  // tangent: one point, the foot if the height allows it
      s[0] = foot;
      if (Gap(foot) > tolerance && rise_ != 0) s[0] = Clamp(-height_ / rise_, foot - half, foot + half);
      return Gap(s[0]) <= tolerance;
    }
    if (axisGap > radius_) return 0;
    int n = 0;
    for (const double side : {-half, half}) {
      s[n] = Approach(foot + side);
      if (Gap(s[n]) <= tolerance) ++n;
    }
    return n;
  }

 private:
  double Gap(double s) const {
    const double radial = (place_ + slide_ * s).Norm() - radius_, axial = height_ + rise_ * s;
    return std::sqrt(radial * radial + axial * axial);
  }
  // Two steps of Gauss-Newton on the gap, from a place near the circle; they leave an exact crossing where it is.
  double Approach(double s) const {
    for (int pass = 0; pass < 2; ++pass) {
      const VekMathVector2D at = place_ + slide_ * s;
      const double distance = at.Norm();
      if (distance == 0) return s;
      const double radial = distance - radius_, axial = height_ + rise_ * s, slope = at * slide_ / distance;
      const double square = slope * slope + rise_ * rise_;
      if (square < 1e-12) return s;
      s -= (radial * slope + axial * rise_) / square;
    }
    return s;
  }

  VekMathVector2D place_, slide_;
  double height_, rise_, radius_;
};

double Magnitude(const VekMathPoint& p) { return (p - VekMathO).Norm(); }

}  // namespace

int VekMathCircle::GetParam(const VekMathPoint& p, double low, double high, double tolerance, const VekTolerance& model,
                            double* t) const {
  const VekMathVector offset = p - center_;
  const double x = offset * first_, y = offset * second_, z = offset * (first_ ^ second_);
  const double radial = std::sqrt(x * x + y * y) - radius_, reach = std::max(tolerance, model.MinLength());
  if (!(radial * radial + z * z <= reach * reach)) return 0;
  return ParametersInRange(ConvertAngleToParam(std::atan2(y, x)), GetPeriod(), low, high,
                           reach / std::fabs(radius_ * scale_), t);
}

int VekMathCircle::Intersect(const VekMathLine& line, double lineLow, double lineHigh, double low, double high,
                             double tolerance, const VekTolerance& model, double* tLine, double* t) const {
  const double reach = std::max(tolerance, model.MinLength());
  const double lineMargin = reach / std::fabs(line.GetScale()), margin = reach / std::fabs(radius_ * scale_);
  double s[2];
  const int found = LineOverCircle(*this, line).Meet(reach, s);
  Pair pairs[2];
  int n = 0;
  for (int i = 0; i < found; ++i) {
    const double along = s[i] / line.GetScale();
    double around, inRange[2];
    if (!(along >= lineLow - lineMargin && along <= lineHigh + lineMargin)) continue;
    if (!Project(line.EvalPoint(along), around)) continue;
    if (!ParametersInRange(around, GetPeriod(), low, high, margin, inRange)) continue;
    pairs[n++] = {Clamp(along, lineLow, lineHigh), inRange[0]};
  }
  return WriteSorted(pairs, n, tLine, t);
}

int VekMathCircle::Intersect(const VekMathCircle& other, double otherLow, double otherHigh, double low, double high,
                             double tolerance, double* tOther, double* t) const {
  return ::Intersect(other, *this, otherLow, otherHigh, low, high, tolerance, tOther, t);
}

namespace {

// Common points of two circles in one plane: along and across the line through the centres.
int MeetInPlane(const VekMathCircle& one, const VekMathCircle& two, double tolerance, VekMathPoint* points) {
  const VekMathPoint centre = one.GetCenter();
  const VekMathVector normal = one.GetPlane().GetNormal();
  VekMathVector along = two.GetCenter() - centre;
  along -= normal * (along * normal);
  const double r1 = one.GetRadius(), r2 = two.GetRadius(), sum = r1 + r2, difference = std::fabs(r1 - r2);
  const double distance = along.Norm();
  if (distance == 0 || (distance <= tolerance && difference <= tolerance)) return 0;  // concentric or the same
  along /= distance;
  if (std::fabs(distance - sum) <= tolerance || std::fabs(distance - difference) <= tolerance) {
    const bool isInsideTwo = std::fabs(distance - sum) > tolerance && r1 < r2;
    points[0] = centre + along * (isInsideTwo ? -r1 : r1);
    return 1;
  }
  if (distance > sum || distance < difference) return 0;
  const double foot = 0.5 * (distance + (r1 - r2) * sum / distance);
  const double half = std::sqrt((sum - distance) * (sum + distance)) *
                      std::sqrt((distance - difference) * (distance + difference)) / (2 * distance);
  const VekMathVector across = normal ^ along;
  points[0] = centre + (along * foot - across * half);
  points[1] = centre + (along * foot + across * half);
  return 2;
}

// Where a line in the plane of a circle lies within the tolerance of it: one or two ranges of arc lengths.
struct Ranges {
  Ranges(const VekMathCircle& circle, const VekMathLine& line, double tolerance) : radius(circle.GetRadius()) {
    line.Project(circle.GetCenter(), foot);
    axisGap = line.DistanceTo(circle.GetCenter());
    const double outer = radius + tolerance, inner = radius - tolerance;
    if (axisGap > outer) return;
    const double far = std::sqrt((outer - axisGap) * (outer + axisGap));
    const double near = axisGap < inner ? std::sqrt((inner - axisGap) * (inner + axisGap)) : 0;
    half = axisGap < radius ? std::sqrt((radius - axisGap) * (radius + axisGap)) : 0;
    if (near > 0) {
      n = 2;
      low[0] = foot - far, high[0] = foot - near, low[1] = foot + near, high[1] = foot + far;
    } else {
      n = 1;
      low[0] = foot - far, high[0] = foot + far;
    }
  }
  double Gap(double s) const { return std::fabs(std::sqrt(axisGap * axisGap + (s - foot) * (s - foot)) - radius); }

  double radius, foot, axisGap, half = 0, low[2], high[2];
  int n = 0;
};

// Common points of two circles whose planes cross in `line`: each stretch where both are near the line gives its best
// point. Tangency to the line thereby needs no case of its own.
int MeetOnLine(const VekMathCircle& one, const VekMathCircle& two, const VekMathLine& line, double tolerance,
               VekMathPoint* points) {
  const Ranges a(one, line, tolerance), b(two, line, tolerance);
  int n = 0;
  for (int i = 0; i < a.n; ++i)
    for (int j = 0; j < b.n && n < 2; ++j) {
      const double low = std::max(a.low[i], b.low[j]), high = std::min(a.high[i], b.high[j]);
      if (low > high) continue;
      double best = 0.5 * (low + high), least = std::max(a.Gap(best), b.Gap(best));
      for (const double s : {a.foot - a.half, a.foot + a.half, b.foot - b.half, b.foot + b.half, a.foot, b.foot}) {
        const double inside = Clamp(s, low, high), gap = std::max(a.Gap(inside), b.Gap(inside));
        if (gap < least) best = inside, least = gap;
      }
      points[n++] = line.EvalPoint(best);
    }
  return n;
}

}  // namespace

int Intersect(const VekMathCircle& one, const VekMathCircle& two, double low1, double high1, double low2, double high2,
              double tolerance, double* t1, double* t2) {
  constexpr double kNoise = 16 * std::numeric_limits<double>::epsilon();
  const double noise =
      kNoise * (Magnitude(one.GetCenter()) + Magnitude(two.GetCenter()) + one.GetRadius() + two.GetRadius());
  double reach = tolerance + noise;
  const VekMathPlane plane = one.GetPlane(), otherPlane = two.GetPlane();
  const double sine = (plane.GetNormal() ^ otherPlane.GetNormal()).Norm();
  const double height = plane.DistanceTo(two.GetCenter());
  VekMathPoint points[2];
  VekMathLine line;
  int found;
  if (height + sine * two.GetRadius() <= reach) {
    found = MeetInPlane(one, two, reach, points);
  } else if (plane.Intersect(otherPlane, line) == 1) {
    found = MeetOnLine(one, two, line, reach += noise / sine, points);
  } else {
    return 0;
  }
  const double margin1 = reach / std::fabs(one.GetRadius() * one.GetScale());
  const double margin2 = reach / std::fabs(two.GetRadius() * two.GetScale());
  Pair pairs[2];
  int n = 0;
  for (int i = 0; i < found; ++i) {
    double any1, any2, in1[2], in2[2];
    if (one.Project(points[i], any1) && two.Project(points[i], any2) &&
        ParametersInRange(any1, one.GetPeriod(), low1, high1, margin1, in1) &&
        ParametersInRange(any2, two.GetPeriod(), low2, high2, margin2, in2))
      pairs[n++] = {in1[0], in2[0]};
  }
  return WriteSorted(pairs, n, t1, t2);
}
