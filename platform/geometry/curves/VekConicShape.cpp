/*
 * Does the arithmetic of circles, ellipses, hyperbolas and parabolas in their own plane. The
 * constructor fixes the unit once, and the methods divide a curve parameter by it to reach the
 * natural variable. Ranges are built from the values at both ends and at an extremum between them,
 * then widened by a rounding allowance so that they enclose the true values. GetImages handles
 * short intervals of closed conics from two evaluations and leaves the other cases to GetImage. No
 * method changes the object.
 */
#include "VekConicShape.h"

#include <algorithm>
#include <cmath>

#include "VekCosineImage.h"
#include "VekCurve.h"
#include "VekGeometricObjectsInputError.h"
#include "VekMathAnalyticFunctionX.h"
#include "VekMathConstants.h"
#include "VekMathPolynomX.h"
#include "VekMathTrigonometricX.h"
#include "VekTolerance.h"

namespace {
// c + p cosh(t/unit) + q sinh(t/unit), derived `order` times by t, over an interval.
VekMathInterval HyperbolicImage(double c, double p, double q, double unit, int order, double low, double high) {
  // The derivative of cosh is sinh and that of sinh is cosh, without a change of sign, so odd
  // orders just exchange the two factors.
  if (order % 2) std::swap(p, q);
  const double factor = std::pow(unit, -order);
  p *= factor, q *= factor;
  if (order) c = 0;
  const auto eval = [&](double t) { return c + p * std::cosh(t / unit) + q * std::sinh(t / unit); };
  double least = std::min(eval(low), eval(high)), most = std::max(eval(low), eval(high));
  // With |q| >= |p| the function has no extremum, the ends suffice and atanh would have no finite
  // value. For p = 5, q = 3 and unit 1, t is -atanh(0.6) = -0.693, where the value is 6.25 - 2.25
  // = 4.
  if (std::fabs(q) < std::fabs(p)) {  // one extremum, where tanh = -q/p
    const double t = -unit * std::atanh(q / p);
    if (t > low && t < high) least = std::min(least, eval(t)), most = std::max(most, eval(t));
  }
  const double reach = std::max(std::fabs(low), std::fabs(high)) / unit;
  // The factor 1 + reach covers the rounding of t / unit, which cosh and sinh amplify for large
  // arguments.
  const double noise = 8e-16 * (std::fabs(c) + (std::fabs(p) + std::fabs(q)) * std::cosh(reach) * (1 + reach));
  return VekMathInterval(least - noise, most + noise);
}

// One coordinate of a hyperbola as a function object. It keeps only the address of the tolerance,
// which must outlive the function and its duplicates.
class HyperbolicX : public VekMathAnalyticFunctionX {
 public:
  HyperbolicX(double c, double p, double q, double unit, const VekTolerance& tolerance)
      : c_(c), p_(p), q_(q), unit_(unit), tolerance_(&tolerance) {}
  const char* IsA() const override { return "VekMathHyperbolicX"; }
  void EvalJet(double t, int order, double* jet) const override {
    const double ch = std::cosh(t / unit_), sh = std::sinh(t / unit_), step = 1 / unit_;
    double factor = 1;
    for (int k = 0; k <= order; ++k, factor *= step) jet[k] = factor * (k % 2 ? p_ * sh + q_ * ch : p_ * ch + q_ * sh);
    // The loop leaves out the constant, which belongs to the value alone and vanishes in each
    // derivative.
    jet[0] += c_;
  }
  void EvalJet(const VekMathInterval& t, int order, VekMathInterval* jet) const override {
    for (int k = 0; k <= order; ++k) jet[k] = HyperbolicImage(c_, p_, q_, unit_, k, t.GetMin(), t.GetMax());
  }
  VekMathFunctionX* Duplicate() const override { return new HyperbolicX(*this); }
  const VekTolerance& GetTolerance() const override { return *tolerance_; }

 private:
  double c_, p_, q_, unit_;
  const VekTolerance* tolerance_;
};
}  // namespace

VekConicShape::VekConicShape(Kind kind, double a, double b)
    : kind_(kind),
      a_(a),
      b_(b),
      unit_(kind == kCircle     ? a
            : kind == kParabola ? 1
                                : std::hypot(a, b)) {
  // Written as a negated condition so that a size that is not a number is refused too. For an
  // ellipse with a = 3 and b = 4 the unit is 5.
  if (!(a > 0 && b > 0 && std::isfinite(unit_))) VekGeometricObjectsInputError::Raise("A conic needs sizes above 0");
}

void VekConicShape::Eval(double t, double rows[2][6]) const {
  if (kind_ == kParabola) {
    // Entries left out of the braces are 0, which gives the vanishing higher derivatives of a
    // parabola.
    const double first[6] = {0.5 * t * t / a_, t / a_, 1 / a_}, second[6] = {t, 1};
    std::copy(first, first + 6, rows[0]);
    std::copy(second, second + 6, rows[1]);
    return;
  }
  const double x = t / unit_, step = 1 / unit_;
  double even = a_, odd = b_;  // a and b over growing powers of the unit
  const bool closed = IsPeriodic();
  // The second derivative of cos is -cos, that of cosh is +cosh. This sign is the only difference
  // between the closed and open formulas below.
  const double c = closed ? std::cos(x) : std::cosh(x), s = closed ? std::sin(x) : std::sinh(x), sign = closed ? -1 : 1;
  rows[0][0] = even * c, rows[1][0] = odd * s;
  even *= step, odd *= step;
  rows[0][1] = sign * even * s, rows[1][1] = odd * c;
  even *= step, odd *= step;
  rows[0][2] = sign * even * c, rows[1][2] = sign * odd * s;
  even *= step, odd *= step;
  rows[0][3] = even * s, rows[1][3] = sign * odd * c;
  // Two derivations reproduce each coordinate times sign / unit^2, so orders 4 and 5 follow from 2
  // and 3, which must be filled before.
  for (int k = 4; k < 6; ++k)
    for (int i = 0; i < 2; ++i) rows[i][k] = sign * step * step * rows[i][k - 2];
}

double VekConicShape::Project(double first, double second) const {
  double t;
  switch (kind_) {
    case kCircle:
      // The result lies within half a turn of 0 on either side, whatever the limits of the curve
      // are.
      return unit_ * std::atan2(second, first);
    case kEllipse:
      t = unit_ * std::atan2(second / b_, first / a_);
      break;
    case kHyperbola:
      t = unit_ * std::asinh(second / b_);
      break;
    default:
      t = second;
  }
  // Exact for points of the conic; others are near it, and a few Newton steps lead to the foot.
  for (int i = 0; i < 20; ++i) {
    double r[2][6];
    Eval(t, r);
    // Slope and convexity are the first and second derivatives of half the squared distance. For a
    // parabola with a = 1 and the point (0, 1), t starts at 1, slope is 0.5 and convexity 2.5, so
    // the first step leads to 0.8.
    const double x = r[0][0] - first, y = r[1][0] - second, slope = x * r[0][1] + y * r[1][1];
    const double convexity = r[0][1] * r[0][1] + r[1][1] * r[1][1] + x * r[0][2] + y * r[1][2];
    // Without positive convexity a Newton step could run to a farthest point, so the present t is
    // kept. The negated test also stops on values that are not numbers.
    if (!(convexity > 0) || std::fabs(slope) <= 1e-15 * (std::fabs(first) + std::fabs(second) + a_)) break;
    t -= slope / convexity;
  }
  return t;
}

VekMathInterval VekConicShape::GetImage(double c, double a, double b, int order, double low, double high) const {
  if (kind_ == kHyperbola) return HyperbolicImage(c, a * a_, b * b_, unit_, order, low, high);
  if (kind_ == kParabola) {
    const double square = 0.5 * a / a_;
    const auto eval = [&](double t) { return order == 0 ? c + (square * t + b) * t : 2 * square * t + b; };
    if (order == 2) return VekMathInterval::Outward(2 * square, 2 * square);
    if (order > 2) return VekMathInterval();
    double least = std::min(eval(low), eval(high)), most = std::max(eval(low), eval(high));
    if (order == 0 && square != 0) {
      // Vertex of the quadratic; it counts only when it lies strictly inside, as the ends are
      // already taken.
      const double t = -0.5 * b / square;
      if (t > low && t < high) least = std::min(least, eval(t)), most = std::max(most, eval(t));
    }
    const double reach = std::max(std::fabs(low), std::fabs(high));
    const double noise =
        4e-16 * (std::fabs(order ? 0 : c) + (std::fabs(square) * reach + std::fabs(b)) * (order ? 2 : reach));
    return VekMathInterval(least - noise, most + noise);
  }
  // c + r cos(x - phase), each derivative a quarter turn on.
  const double p = a * a_, q = b * b_, phase = std::atan2(q, p) - order * VekPIBY2;
  const VekMathInterval wave =
      VekCosineImage(std::hypot(p, q) * std::pow(unit_, -order), low / unit_ - phase, high / unit_ - phase);
  return order == 0 ? wave + c : wave;
}

void VekConicShape::GetImages(const double c[3], const double a[3], const double b[3], int orders, double low,
                              double high, VekMathInterval* images) const {
  constexpr double kMost = 3;  // less than half a turn: each coordinate has one extremum at most
  // The negated comparison sends intervals of unordered numbers to the general way as well.
  if (!IsPeriodic() || !(high - low < kMost * unit_)) {
    for (int n = 0; n < 6; ++n)
      if (orders & 1 << n)
        for (int k = 0; k < 3; ++k) images[3 * n + k] = GetImage(c[k], a[k], b[k], n, low, high);
    return;
  }
  double rows[2][2][6];
  Eval(low, rows[0]), Eval(high, rows[1]);
  const double noise = 1e-15 * (1 + std::max(std::fabs(low), std::fabs(high)) / unit_);  // of the angle, too
  for (int k = 0; k < 3; ++k) {
    double size = std::hypot(a[k] * a_, b[k] * b_);  // of the wave and, in turn, of its derivatives
    const auto eval = [&](int end, int n) { return a[k] * rows[end][0][n] + b[k] * rows[end][1][n]; };
    // The size is divided in the loop header, so it stays right when an order that is not wanted
    // is skipped.
    for (int n = 0; n < 6; ++n, size /= unit_) {
      if (!(orders & 1 << n)) continue;
      const double from = eval(0, n), to = eval(1, n);
      // Two derivatives on, a wave is its own opposite.
      const double rise = n < 5 ? eval(0, n + 1) : -eval(0, n - 1), end = n < 5 ? eval(1, n + 1) : -eval(1, n - 1);
      double least = std::min(from, to), most = std::max(from, to);
      // Rising at the low end and falling at the high end means a crest between them. For cos over
      // [-1, 1] both ends give 0.54, the slopes are 0.84 and -0.84, and the upper bound becomes 1.
      if (rise > 0 && end < 0) most = size;
      if (rise < 0 && end > 0) least = -size;
      const VekMathInterval wave(least - noise * size, most + noise * size);
      images[3 * n + k] = n == 0 ? wave + c[k] : wave;
    }
  }
}

std::unique_ptr<VekMathFunctionX> VekConicShape::CreateFunction(double c, double a, double b,
                                                                const VekTolerance& tolerance) const {
  if (kind_ == kParabola) {
    const double coefficients[3] = {c, b, 0.5 * a / a_};
    return std::make_unique<VekMathPolynomX>(2, coefficients);
  }
  if (kind_ == kHyperbola) return std::make_unique<HyperbolicX>(c, a * a_, b * b_, unit_, tolerance);
  return std::make_unique<VekMathTrigonometricX>(a * a_, b * b_, c, 1 / unit_, tolerance);
}

double VekConicShape::GetPeriod() const { return IsPeriodic() ? Vek2PI * unit_ : 0; }

VekCrvLimits VekConicShape::MakeLimits(double start, double end, const VekCrvParamReference* reference) const {
  const double low = unit_ * start, period = GetPeriod();
  double high = unit_ * end;
  // This also cuts longer ranges: a circle of radius 2 from 0 to 7 radians would end at 14 and is
  // stopped at 12.566.
  if (period > 0 && high > low + period * (1 - 1e-14)) high = low + period;  // a full turn by rounding is a full turn
  VekCrvLimits limits;
  limits.SetExtremities(low, high, reference);
  return limits;
}

VekCrvLimits VekConicShape::TakeTurnsOff(const VekCurve& curve, const VekCrvLimits& limits) const {
  if (!IsPeriodic() || limits.IsEmpty()) return limits;
  const double period = Vek2PI * unit_, start = curve.GetMaxLimits().GetLowParam();
  // The limits may be given in reverse, so the lower of both ends decides the turn.
  const double low = std::min(limits.GetLowParam(), limits.GetHighParam());
  // Epsg keeps a low end that lies a rounding error below the start on its turn. With radius 1 and
  // start 0, limits [7, 8] are one turn off and become [0.717, 1.717]; both ends move alike, so
  // the width stays.
  const double turns = std::floor((low - start + curve.GetToleranceObject().Epsg()) / period);
  if (turns == 0 || !std::isfinite(turns)) return limits;
  VekCrvLimits shifted;
  shifted.SetExtremities(limits.GetLowParam() - turns * period, limits.GetHighParam() - turns * period,
                         curve.GetParamReference());
  return shifted;
}
