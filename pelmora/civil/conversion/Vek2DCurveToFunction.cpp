/*
 * Presents a planar curve as a function y(x) by finding, for a given x, the curve parameter t that
 * lies there and evaluating the coordinates at that t. The constructor projects both ends on the x
 * direction and orders them, and ParameterAt inverts GetX between them. Eval and both derivatives
 * begin with ParameterAt, so each call costs one such search.
 */
#include "Vek2DCurveToFunction.h"

#include <algorithm>
#include <cmath>

#include "VekMathPolish.h"

Vek2DCurveToFunction::Vek2DCurveToFunction(const VekTolerance& tolerance, const VekMathPoint2D& origin,
                                           const VekMathDirection2D& x, const VekMathDirection2D& y,
                                           const VekMathFunctionX& u, const VekMathFunctionX& v, double t0, double t1,
                                           const std::vector<double>& places)
    : VekMathBasisFunctionX(tolerance, 1, 1), origin_(origin), x_(x), y_(y), u_(u), v_(v), t0_(t0), t1_(t1) {
  x0_ = GetX(t0_), x1_ = GetX(t1_);
  // Each t stays with its x, so t0_ is greater than t1_ on a curve that runs towards lower x.
  if (x0_ > x1_) std::swap(t0_, t1_), std::swap(x0_, x1_);
  // The factor t1_ - t0_ turns the sign for such a curve. With no places given, the order of the
  // ends alone decides.
  isFunction_ = x1_ > x0_ && std::all_of(places.begin(), places.end(), [&](double t) {
                  return (u_.EvalFirstDeriv(t) * x_[0] + v_.EvalFirstDeriv(t) * x_[1]) * (t1_ - t0_) > 0;
                });
}

bool Vek2DCurveToFunction::IsAKindOf(const char* name) const {
  return SameName(name, "Vek2DCurveToFunction") || VekMathBasisFunctionX::IsAKindOf(name);
}

double Vek2DCurveToFunction::GetX(double t) const { return (VekMathPoint2D(u_.Eval(t), v_.Eval(t)) - origin_) * x_; }

double Vek2DCurveToFunction::ParameterAt(double x) const {
  // Written as negations so that a NaN returns here too. When x0_ equals x1_, one of the two tests
  // catches each x, and the divisions below never meet a zero range.
  if (!(x > x0_)) return t0_;
  if (!(x < x1_)) return t1_;
  const auto gap = [&](double t, double& value, double& slope) {
    value = GetX(t) - x;
    slope = u_.EvalFirstDeriv(t) * x_[0] + v_.EvalFirstDeriv(t) * x_[1];
  };
  // The search starts on the chord: with t from 0 to 10 and x from 0 to 5 the slope is 0.5, and x
  // = 2 starts at t = 4.
  const double slope = (x1_ - x0_) / (t1_ - t0_), start = t0_ + (x - x0_) / slope;
  const double accuracy = 1e-15 * (std::fabs(t0_) + std::fabs(t1_)), noise = 1e-15 * (x1_ - x0_);
  // The bracket is passed with the lower t first, whichever end has the lower x.
  return t0_ < t1_ ? VekPolishZero(gap, t0_, x0_ - x, t1_, x1_ - x, start, slope, accuracy, noise)
                   : VekPolishZero(gap, t1_, x1_ - x, t0_, x0_ - x, start, slope, accuracy, noise);
}

double Vek2DCurveToFunction::Eval(const double& x) const {
  const double t = ParameterAt(x);
  return (VekMathPoint2D(u_.Eval(t), v_.Eval(t)) - origin_) * y_;
}

double Vek2DCurveToFunction::EvalFirstDeriv(const double& x) const {
  const double t = ParameterAt(x);
  const VekMathVector2D d1(u_.EvalFirstDeriv(t), v_.EvalFirstDeriv(t));
  return (d1 * y_) / (d1 * x_);
}

double Vek2DCurveToFunction::EvalSecondDeriv(const double& x) const {
  const double t = ParameterAt(x);
  const VekMathVector2D d1(u_.EvalFirstDeriv(t), v_.EvalFirstDeriv(t));
  const VekMathVector2D d2(u_.EvalSecondDeriv(t), v_.EvalSecondDeriv(t));
  const double along = d1 * x_;
  // This is the derivative of y'/x' by t, divided once more by x', hence the cube.
  return ((d2 * y_) * along - (d1 * y_) * (d2 * x_)) / (along * along * along);
}
