// Common points of a circle with a line and with another circle, anywhere in space.

#include <algorithm>

#include "VekMathCircle.h"
#include "VekMathConstants.h"
#include "VekMathLine.h"
#include "VekMathPlane.h"
#include "VekMathVector2D.h"
#include "VekNoiseOfCoordinates.h"
#include "VekTolerance.h"

namespace {

double Clamp(double x, double low, double high) { return std::min(std::max(x, low), high); }

double Magnitude(const VekMathPoint& p) { return (p - VekMathO).Norm(); }

// A pair of parameters of one common point.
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

// How a circle sees points and movements of other curves: the gap to the circle has a radial part, in its plane, and an
// axial one, across it.
class CircleView {
 public:
  explicit CircleView(const VekMathCircle& circle) : centre_(circle.GetCenter()), radius_(circle.GetRadius()) {
    circle.GetDirections(first_, second_);
    normal_ = first_ ^ second_;
  }
  double Gap(const VekMathPoint& p) const {
    double radial, axial;
    Parts(p, radial, axial);
    return std::sqrt(radial * radial + axial * axial);
  }
  // One Gauss-Newton step towards the smallest gap for a curve that is at p with the derivative d there.
  double Step(const VekMathPoint& p, const VekMathVector& d) const {
    const VekMathVector offset = p - centre_;
    const VekMathVector2D place(offset * first_, offset * second_), slide(d * first_, d * second_);
    const double distance = place.Norm(), axial = offset * normal_, rise = d * normal_;
    if (distance == 0) return 0;
    const double slope = place * slide / distance, square = slope * slope + rise * rise;
    if (square <= 1e-14 * d.SquareNorm()) return 0;  // the curve runs along the circle
    return -((distance - radius_) * slope + axial * rise) / square;
  }

  const VekMathPoint centre_;
  const double radius_;
  VekMathVector first_, second_, normal_;

 private:
  void Parts(const VekMathPoint& p, double& radial, double& axial) const {
    const VekMathVector offset = p - centre_;
    const double x = offset * first_, y = offset * second_;
    radial = std::sqrt(x * x + y * y) - radius_;
    axial = offset * normal_;
  }
};

// Moves the parameter of a curve to a smallest gap nearby: steps that would widen the gap are shortened, then given up.
// An exact common point is reached to rounding.
template <class Point, class Derivative>
double Approach(const CircleView& circle, double t, Point point, Derivative derivative) {
  constexpr int kSteps = 12, kShortenings = 6;
  double gap = circle.Gap(point(t));
  for (int i = 0; i < kSteps && gap > 0; ++i) {
    double step = circle.Step(point(t), derivative(t)), next = gap;
    int k = 0;
    for (; k < kShortenings; ++k, step *= 0.25)
      if ((next = circle.Gap(point(t + step))) < gap) break;
    if (k == kShortenings) break;
    t += step;
    const bool isSettled = next > 0.999 * gap;
    gap = next;
    if (isSettled) break;
  }
  return t;
}

// The arc lengths along a line at which it comes within `tolerance` of the circle: 0 to 2.
int MeetLine(const CircleView& circle, const VekMathLine& line, double tolerance, double* s) {
  const VekMathVector direction = line.GetDirection(), start = line.GetOrigin() - circle.centre_;
  const VekMathVector2D place(start * circle.first_, start * circle.second_);
  const VekMathVector2D slide(direction * circle.first_, direction * circle.second_);
  const double height = start * circle.normal_, rise = direction * circle.normal_, speed = slide.Norm();
  const auto at = [&](double t) { return line.GetOrigin() + direction * t; };
  const auto approach = [&](double t) { return Approach(circle, t, at, [&](double) { return direction; }); };
  if (std::fabs(rise) > speed) {  // steep: near its crossing with the plane or nowhere
    s[0] = approach(-height / rise);
    return circle.Gap(at(s[0])) <= tolerance;
  }
  // In the plane, the line lies within the tolerance of the circle on one stretch (it is tangent) or on two.
  const double foot = -(place * slide) / (speed * speed), axisGap = std::fabs(place ^ slide) / speed;
  const auto half = [&](double radius) {
    return axisGap < radius ? std::sqrt((radius - axisGap) * (radius + axisGap)) / speed : 0;
  };
  const double outer = half(circle.radius_ + tolerance), inner = half(circle.radius_ - tolerance);
  if (axisGap > circle.radius_ + tolerance) return 0;
  if (inner == 0 && circle.Gap(at(foot)) <= tolerance) {
    s[0] = foot;
    return 1;
  }
  int n = 0;
  for (const int side : {-1, 1}) {
    const double middle = foot + side * half(circle.radius_);
    s[n] = approach(middle);
    // A place too far above the plane there may come close where the line crosses the plane.
    if (rise != 0 && circle.Gap(at(s[n])) > tolerance) {
      const double a = foot + side * inner, b = foot + side * outer;
      s[n] = approach(Clamp(-height / rise, std::min(a, b), std::max(a, b)));
    }
    if (circle.Gap(at(s[n])) <= tolerance) ++n;
  }
  // Where the line crosses the plane beside the circle, both stretches may have led to the one common point.
  if (n == 2 && circle.Gap(at(Clamp(foot, std::min(s[0], s[1]), std::max(s[0], s[1])))) <= tolerance) {
    if (circle.Gap(at(s[1])) < circle.Gap(at(s[0]))) s[0] = s[1];
    n = 1;
  }
  return n;
}

// Brings the places where an unlimited curve is close to an unlimited circle into both ranges. When a place lies
// outside, an end of a range may still be close to the other curve: near a tangency they stay together for long.
// `inOne` and `inTwo` return the parameter inside the range that is nearest to a point.
template <class InOne, class InTwo>
int Limit(const VekMathCurve& one, const VekMathCircle& two, const VekMathPoint* places, int found, double tolerance,
          InOne inOne, InTwo inTwo, Pair* pairs) {
  const CircleView circle(two);
  int n = 0;
  bool isFirstInside = false;
  for (int i = 0; i < found; ++i) {
    double around;
    if (!two.Project(places[i], around)) continue;
    Pair pair{inOne(places[i]), inTwo(places[i])};
    const bool isInside = one.EvalPoint(pair.first).DistanceTo(places[i]) <= tolerance &&
                          two.EvalPoint(pair.second).DistanceTo(two.EvalPoint(around)) <= tolerance;
    if (!isInside) {
      pair.second = inTwo(one.EvalPoint(pair.first));
      pair.first = inOne(two.EvalPoint(pair.second));
      if (!(one.EvalPoint(pair.first).DistanceTo(two.EvalPoint(pair.second)) <= tolerance)) continue;
    }
    // The end may belong to the other place.
    if (n == 1 && !(isInside && isFirstInside) &&
        circle.Gap(one.EvalPoint(0.5 * (pairs[0].first + pair.first))) <= tolerance) {
      if (isInside) pairs[0] = pair;
      continue;
    }
    pairs[n++] = pair;
    isFirstInside = isInside;
  }
  return n;
}

}  // namespace

double VekMathCircle::NearestInRange(const VekMathPoint& p, double low, double high, double tolerance) const {
  double any, t[2];
  if (!Project(p, any)) return low;
  if (LocateInRange(any, low, high, tolerance, t)) return t[0];
  const double period = GetPeriod();
  return std::fabs(std::remainder(any - low, period)) <= std::fabs(std::remainder(any - high, period)) ? low : high;
}

int VekMathCircle::Intersect(const VekMathLine& line, double lineLow, double lineHigh, double low, double high,
                             double tolerance, const VekTolerance& model, double* tLine, double* t) const {
  const double reach = std::max(tolerance, model.MinLength());
  double s[2];
  const int found = MeetLine(CircleView(*this), line, reach, s);
  VekMathPoint places[2];
  for (int i = 0; i < found; ++i) places[i] = line.GetOrigin() + line.GetDirection() * s[i];
  const auto onLine = [&](const VekMathPoint& p) {
    double along;
    line.Project(p, along);
    return Clamp(along, lineLow, lineHigh);
  };
  const auto here = [&](const VekMathPoint& p) { return NearestInRange(p, low, high, reach); };
  Pair pairs[2];
  return WriteSorted(pairs, Limit(line, *this, places, found, reach, onLine, here, pairs), tLine, t);
}

int VekMathCircle::Intersect(const VekMathCircle& other, double otherLow, double otherHigh, double low, double high,
                             double tolerance, double* tOther, double* t) const {
  return ::Intersect(other, *this, otherLow, otherHigh, low, high, tolerance, tOther, t);
}

namespace {

// Common points of two circles as if they lay in the plane of the first, as angles on the first. Tangency gives one.
int MeetInPlane(const CircleView& one, const CircleView& two, double tolerance, double* angles) {
  const VekMathVector between = two.centre_ - one.centre_;
  const VekMathVector2D offset(between * one.first_, between * one.second_);
  const double r1 = one.radius_, r2 = two.radius_, sum = r1 + r2, difference = std::fabs(r1 - r2);
  const double distance = offset.Norm();
  if (distance == 0 || (distance <= tolerance && difference <= tolerance)) return 0;  // concentric or the same
  const double towards = std::atan2(offset[1], offset[0]);
  if (std::fabs(distance - sum) <= tolerance || std::fabs(distance - difference) <= tolerance) {
    const bool isInsideTwo = std::fabs(distance - sum) > tolerance && r1 < r2;
    angles[0] = isInsideTwo ? towards + VekPI : towards;
    return 1;
  }
  if (distance > sum || distance < difference) return 0;
  const double foot = 0.5 * (distance + (r1 - r2) * sum / distance);
  const double half = std::sqrt((sum - distance) * (sum + distance)) *
                      std::sqrt((distance - difference) * (distance + difference)) / (2 * distance);
  const double aside = std::atan2(half, foot);
  angles[0] = towards - aside;
  angles[1] = towards + aside;
  return 2;
}

// Common points of two circles in different planes, as angles on the first. The gap between them is searched for its
// smallest values from every place where one can be: on the common line of the planes, and, for planes at a small
// angle, where the circles would meet in one plane.
int MeetInSpace(const VekMathCircle& first, const VekMathCircle& second, double tolerance, double* angles) {
  const CircleView one(first), two(second);
  const auto at = [&](double angle) {
    return one.centre_ + (one.first_ * std::cos(angle) + one.second_ * std::sin(angle)) * one.radius_;
  };
  const auto derivative = [&](double angle) {
    return (one.second_ * std::cos(angle) - one.first_ * std::sin(angle)) * one.radius_;
  };
  const auto angleOf = [&](const VekMathPoint& p) {
    return std::atan2((p - one.centre_) * one.second_, (p - one.centre_) * one.first_);
  };
  double starts[10];
  int count = MeetInPlane(one, two, tolerance, starts);
  const VekMathVector between = two.centre_ - one.centre_;
  const double towards = std::atan2(between * one.second_, between * one.first_);
  starts[count++] = towards;
  starts[count++] = towards + VekPI;
  const double sine = (one.normal_ ^ two.normal_).Norm();
  VekMathLine line;
  if (first.GetPlane().Intersect(second.GetPlane(), line) == 1)
    for (const CircleView* circle : {&one, &two}) {
      const VekMathPoint foot = line.Project(circle->centre_);
      const double gap = foot.DistanceTo(circle->centre_), radius = circle->radius_;
      if ((gap - radius) * sine > tolerance) return 0;  // this circle stays away from the other's plane
      const double half = gap < radius ? std::sqrt((radius - gap) * (radius + gap)) : 0;
      starts[count++] = angleOf(foot - line.GetDirection() * half);
      starts[count++] = angleOf(foot + line.GetDirection() * half);
    }

  struct Place {
    double angle, gap;
  };
  Place found[10];
  int n = 0;
  for (int i = 0; i < count; ++i) {
    Place place{Approach(two, starts[i], at, derivative), 0};
    place.gap = two.Gap(at(place.angle));
    if (!(place.gap <= tolerance)) continue;
    bool isNew = true;
    for (int k = 0; k < n && isNew; ++k) {
      // Two places are one when the circles stay together between them: then they are tangent there.
      const double turn = std::remainder(place.angle - found[k].angle, Vek2PI), middle = found[k].angle + 0.5 * turn;
      if (two.Gap(at(middle)) > tolerance) continue;
      isNew = false;
      constexpr double kAlike = 1e-3;
      if (std::fabs(place.gap - found[k].gap) <= kAlike * tolerance)
        found[k] = {middle, two.Gap(at(middle))};
      else if (place.gap < found[k].gap)
        found[k] = place;
    }
    if (isNew) found[n++] = place;
  }
  std::stable_sort(found, found + n, [](const Place& a, const Place& b) { return a.gap < b.gap; });
  n = std::min(n, 2);
  for (int i = 0; i < n; ++i) angles[i] = found[i].angle;
  return n;
}

}  // namespace

int Intersect(const VekMathCircle& one, const VekMathCircle& two, double low1, double high1, double low2, double high2,
              double tolerance, double* t1, double* t2) {
  const double reach = tolerance + kVekNoiseOfCoordinates * (Magnitude(one.GetCenter()) + Magnitude(two.GetCenter()) +
                                                             one.GetRadius() + two.GetRadius());
  if (one.GetCenter().DistanceTo(two.GetCenter()) > one.GetRadius() + two.GetRadius() + reach) return 0;
  const VekMathPlane plane = one.GetPlane();
  const double tilt = (plane.GetNormal() ^ two.GetPlane().GetNormal()).Norm() * two.GetRadius();
  const double height = plane.DistanceTo(two.GetCenter());
  if (height > tilt + reach) return 0;  // wholly on one side of the plane
  double angles[2];
  const int found = height + tilt <= reach ? MeetInPlane(CircleView(one), CircleView(two), reach, angles)
                                           : MeetInSpace(one, two, reach, angles);
  VekMathPoint places[2];
  for (int i = 0; i < found; ++i) places[i] = one.EvalPoint(one.ConvertAngleToParam(angles[i]));
  const auto inOne = [&](const VekMathPoint& p) { return one.NearestInRange(p, low1, high1, reach); };
  const auto inTwo = [&](const VekMathPoint& p) { return two.NearestInRange(p, low2, high2, reach); };
  Pair pairs[2];
  return WriteSorted(pairs, Limit(one, two, places, found, reach, inOne, inTwo, pairs), t1, t2);
}
