#include "VekMathLine.h"

#include <algorithm>

#include "VekMathComparison.h"
#include "VekMathConstants.h"

VekMathLine::VekMathLine(const VekMathPoint& origin, const VekMathVector& direction) { Set(origin, direction); }

VekMathLine::VekMathLine(const VekMathPoint& from, const VekMathPoint& to) { Set(from, to - from); }

void VekMathLine::Set(const VekMathPoint& origin, const VekMathVector& direction) {
  origin_ = origin;
  direction_ = direction;
  direction_.Normalize();
  scale_ = 1;
}

VekMathLine* VekMathLine::Clone() const { return new VekMathLine(*this); }

int VekMathLine::IsATypeOf(unsigned type) const { return type == kLine; }

int VekMathLine::GetParam(const VekMathPoint& p, double* t, double tolerance, double low, double high) const {
  double foot;
  Project(p, foot);
  const double margin = tolerance / std::fabs(scale_);
  if (!(foot >= low - margin && foot <= high + margin && DistanceTo(p) <= tolerance)) return 0;
  *t = std::min(std::max(foot, low), high);
  return 1;
}

namespace {

constexpr double kNoAngle = 1e-12;       // below, the crossing of two lines is made of rounding errors
constexpr double kSameDirection = 1e-9;  // a larger sine parts two lines visibly within the size of a model

// The arc lengths s1, s2 at the closest pair of two lines that are not parallel; `normal` is the cross product of their
// directions. One correction from the pair found takes the rounding error of far origins away.
void ClosestPair(const VekMathLine& one, const VekMathLine& two, const VekMathVector& normal, double& s1, double& s2) {
  const VekMathVector d1 = one.GetDirection(), d2 = two.GetDirection();
  const double square = normal.SquareNorm();
  s1 = s2 = 0;
  for (int pass = 0; pass < 2; ++pass) {
    const VekMathVector between = (two.GetOrigin() + d2 * s2) - (one.GetOrigin() + d1 * s1);
    s1 += (between ^ d2) * normal / square;
    s2 += (between ^ d1) * normal / square;
  }
}

// A stretch of a line, by parameters.
struct Stretch {
  const VekMathLine& line;
  double low, high;
  double Length() const { return (high - low) * std::fabs(line.GetScale()); }
};

// Whether two stretches stay together, so that no single point is their crossing. Over a long but bounded range a tiny
// angle is a real gap; over an unlimited one such lines count as parallel.
bool IsTogether(const Stretch& one, const Stretch& other, double sine, double tolerance) {
  if (sine > VekMathVector::kParallelSine) return false;
  const double length = std::max(one.Length(), other.Length());
  if (length >= VekMathInfinite || sine * length <= tolerance) return true;
  // A short stretch may lie wholly on a long one.
  double a, b;
  one.line.Project(other.line.EvalPoint(other.low), a);
  one.line.Project(other.line.EvalPoint(other.high), b);
  const Stretch common{one.line, std::max(one.low, std::min(a, b)), std::min(one.high, std::max(a, b))};
  return common.Length() > tolerance && other.line.DistanceTo(one.line.EvalPoint(common.low)) <= tolerance &&
         other.line.DistanceTo(one.line.EvalPoint(common.high)) <= tolerance;
}

double Clamp(double x, double low, double high) { return std::min(std::max(x, low), high); }

}  // namespace

int VekMathLine::Intersect(const VekMathLine& other, double otherLow, double otherHigh, double low, double high,
                           double tolerance, double& tOther, double& t) const {
  const VekMathVector normal = other.direction_ ^ direction_;
  const double sine = normal.Norm(), otherSpeed = std::fabs(other.scale_), speed = std::fabs(scale_);
  if (sine <= kNoAngle || IsTogether({*this, low, high}, {other, otherLow, otherHigh}, sine, tolerance)) return 0;
  double sOther, s;
  ClosestPair(other, *this, normal, sOther, s);
  // The pair inside both ranges: where one parameter leaves its range, the other follows by projection.
  const double freeOther = sOther / other.scale_, free = s / scale_;
  double inOther = Clamp(freeOther, otherLow, otherHigh), in = free;
  if (inOther != freeOther) Project(other.EvalPoint(inOther), in);
  const double unclamped = in;
  in = Clamp(in, low, high);
  if (in != unclamped) {
    other.Project(EvalPoint(in), inOther);
    inOther = Clamp(inOther, otherLow, otherHigh);
  }
  const bool isInside = freeOther >= otherLow - tolerance / otherSpeed &&
                        freeOther <= otherHigh + tolerance / otherSpeed && free >= low - tolerance / speed &&
                        free <= high + tolerance / speed;
  const double gap = isInside ? other.EvalPoint(freeOther).DistanceTo(EvalPoint(free))
                              : other.EvalPoint(inOther).DistanceTo(EvalPoint(in));
  if (!(gap <= tolerance)) return 0;
  tOther = inOther;
  t = in;
  return 1;
}

double VekMathLine::DistanceTo(const VekMathLine& other, double& tOther, double& t, int& diagnostic) const {
  const VekMathVector normal = other.direction_ ^ direction_;
  const double sine = normal.Norm();
  if (sine <= VekMathVector::kParallelSine) {
    tOther = 0;
    Project(other.origin_, t);
    const double gap = other.origin_.DistanceTo(EvalPoint(t));
    const double magnitude = (origin_ - VekMathO).Norm() + (other.origin_ - VekMathO).Norm();
    diagnostic = sine <= kSameDirection && gap <= VekSamePlaceGap(magnitude) ? 2 : 0;
    return gap;
  }
  double sOther, s;
  ClosestPair(other, *this, normal, sOther, s);
  tOther = sOther / other.scale_;
  t = s / scale_;
  diagnostic = 1;
  return other.EvalPoint(tOther).DistanceTo(EvalPoint(t));
}
