#pragma once

#include <algorithm>
#include <cmath>
#include <limits>

#include "VekFormulaEquation.h"

// The equation of balls of varying size whose blend shall be smooth: it lies on what all of them sweep. Each ball
// touches that in a circle, which is the section; its centre stands off that of the ball, the more the faster the size
// changes. Base: the equation of the balls. Its formula also reports how large they are:
//
//   template <class Real> Real EvalRadius(const Real* x) const;
template <class Base>
class VekEnvelopeEquation : public Base {
 public:
  using Base::Base;
  void EvalCentre(const double* x, const double* d1, const double* d2, VekBlendMotion& centre) const override {
    const double length = 10 * this->tolerance_->Resolution();  // along the track, for the differences
    double speed = 0, along = 0;
    for (int k = 0; k < kUnknowns; ++k) speed += d1[k] * d1[k], along += d1[k] * d2[k];
    speed = std::sqrt(speed);
    const Circle here = Locate(x, speed > 0 ? d1 : nullptr);
    centre = {here.centre, here.way * speed, {}};
    if (!(speed > 0)) return;
    // Beside a corner of the law the other side is another blend.
    VekMathVector sum;
    double least = std::numeric_limits<double>::infinity(), weights = 0;
    for (const double step : {length, -length}) {
      double y[kUnknowns];
      for (int k = 0; k < kUnknowns; ++k) y[k] = x[k] + step * (here.tangent[k] + 0.5 * step * here.bend[k]);
      const Circle there = Locate(y, here.tangent);
      const double jump = std::fabs(there.growth - here.growth - step * here.growthSpeed);
      const bool isSame = std::fabs(jump - least) <= kLeastJump;
      if (!isSame && jump > least) continue;
      if (!isSame) sum = {}, weights = 0;
      sum += (there.way - here.way) / step, weights += 1, least = std::min(least, jump);
    }
    centre.second = sum * (speed * speed / weights) + here.way * (along / speed);
  }

 private:
  static constexpr int kUnknowns = Base::kUnknowns;
  static constexpr double kLeastJump = 1e-6;  // of the slope of the law
  static constexpr double kAlong = 0.99;      // squared cosine between a track and the solution
  struct Circle {
    VekMathVector centre, way;  // the derivative along the solution
    double growth, growthSpeed;
    double tangent[kUnknowns], bend[kUnknowns];
  };
  // `sense`: in which the solution runs; null for any.
  Circle Locate(const double* x, const double* sense) const {
    auto& equation = const_cast<VekEnvelopeEquation&>(*this);
    Circle circle = {};
    double product = 0, size = 0;
    equation.EvalTangent(x, circle.tangent);
    for (int k = 0; k < kUnknowns && sense; ++k) product += sense[k] * circle.tangent[k], size += sense[k] * sense[k];
    for (int k = 0; k < kUnknowns && product < 0; ++k) circle.tangent[k] = -circle.tangent[k];
    const bool isBent = product * product < kAlong * size;  // towards a point that no ball reaches
    for (int k = 0; k < kUnknowns && isBent; ++k) circle.tangent[k] = sense[k] / std::sqrt(size);
    if (isBent || !equation.EvalSecondDerivative(x, circle.tangent, circle.bend))
      std::fill_n(circle.bend, kUnknowns, 0.0);
    VekBlendSeries u[kUnknowns];
    for (int k = 0; k < kUnknowns; ++k) u[k] = {x[k], circle.tangent[k], circle.bend[k]};
    const VekTriple<VekBlendSeries> ball = this->formula_.LocateCentre(u);
    const VekBlendSeries radius = this->formula_.EvalRadius(u);
    VekMathVector centre, way, bend;
    for (int i = 0; i < 3; ++i) centre[i] = ball.x[i].value, way[i] = ball.x[i].first, bend[i] = ball.x[i].second;
    circle.centre = centre, circle.way = way, circle.growth = radius.first, circle.growthSpeed = radius.second;
    const double square = way.SquareNorm();
    if (!(square > 0)) return circle;
    const double shift = radius.value * radius.first / square;
    const double shiftSpeed =
        (radius.first * radius.first + radius.value * radius.second - 2 * shift * (way * bend)) / square;
    circle.centre -= way * shift;
    circle.way -= way * shiftSpeed + bend * shift;
    return circle;
  }
};
