#pragma once

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

#include "VekFormulaEquation.h"
#include "VekMathSetOfPointsNDWithVectors.h"

// The equation of balls of varying size whose blend shall be smooth: it lies on what all of them sweep. Each ball
// touches that in a circle, which is the section; its centre stands off that of the ball, the more the faster the size
// changes. Base: the equation of the balls. Its last unknown is the place on the spine, and its formula also reports
// how large they are:
//
//   template <class Real> Real EvalRadius(const Real* x) const;
//
// Where a ball stands almost still though its contacts go on, as beside a fold, all that it sweeps is how it grows:
// such sections would turn across the blend there, and back again. They stand as if it did not grow.
template <class Base>
class VekEnvelopeEquation : public Base {
 public:
  using Base::Base;
  void PrepareSections(const VekMathSetOfPointsNDWithVectors& track) override {
    constexpr double kLeastSpeed = 0.1;  // of the contacts'
    stills_.clear();
    double x[kUnknowns], way[kUnknowns], last = 0, before = 0;
    for (int k = 0; k < track.GetNumberOfPoints(); ++k) {
      track.GetPointWithVector(k, x, way);
      const double speed = MeasureSpeed(x, way) - kLeastSpeed, here = x[kUnknowns - 1];
      const double change = speed * last < 0 ? std::lerp(before, here, last / (last - speed)) : here;
      if (speed < 0 && last >= 0) stills_.push_back({change, change, 0});
      if (speed < 0 || last < 0) stills_.back().Add(speed < 0 ? here : change, this->formula_.EvalRadius(x));
      last = speed, before = here;
    }
  }
  void EvalCentre(const double* x, const double* d1, const double* d2, VekBlendMotion& centre) const override {
    const double length = this->tolerance_->Resolution();  // along the track, for the differences
    double speed = 0, along = 0;
    for (int k = 0; k < kUnknowns; ++k) speed += d1[k] * d1[k], along += d1[k] * d2[k];
    speed = std::sqrt(speed);
    const Circle here = Locate(x, speed > 0 ? d1 : nullptr, true);
    centre = {here.centre, here.way * speed, {}};
    if (!(speed > 0)) return;
    // Beside a corner of the law the other side is another blend. Where there is none, one side tells enough.
    VekMathVector sum;
    double least = std::numeric_limits<double>::infinity(), weights = 0;
    for (const double step : {length, -length}) {
      double y[kUnknowns];
      for (int k = 0; k < kUnknowns; ++k) y[k] = x[k] + step * (here.tangent[k] + 0.5 * step * here.bend[k]);
      const Circle there = Locate(y, here.tangent, true);
      const double jump = std::fabs(there.growth - here.growth - step * here.growthSpeed);
      const bool isSame = std::fabs(jump - least) <= kLeastJump;
      if (!isSame && jump > least) continue;
      if (!isSame) sum = {}, weights = 0;
      sum += (there.way - here.way) / step, weights += 1, least = std::min(least, jump);
      if (jump <= kLeastJump) break;
    }
    centre.second = sum * (speed * speed / weights) + here.way * (along / speed);
  }
  VekMathVector LocateCentre(const double* x) const override { return Locate(x, nullptr, false).centre; }

 private:
  static constexpr int kUnknowns = Base::kUnknowns;
  static constexpr double kLeastJump = 1e-6;  // of the slope of the law
  static constexpr double kAlong = 0.99;      // squared cosine between a track and the solution
  using Series = VekBlendSeries;
  // A part of the spine on which balls stand still, and how far on both sides of it that fades out.
  struct Still {
    double from, to, fade;
    void Add(double place, double width) {
      from = std::min(from, place), to = std::max(to, place), fade = std::max(fade, width);
    }
  };
  std::vector<Still> stills_;
  struct Circle {
    VekMathVector centre, way;  // the derivative along the solution
    double growth, growthSpeed;
    double tangent[kUnknowns], bend[kUnknowns];
  };
  // How fast the ball goes along, as a part of the speed of the faster contact: below 0 where it runs back.
  double MeasureSpeed(const double* x, const double* way) const {
    constexpr double kStraight[kUnknowns] = {};
    double fastest = 0, along = 0;
    Series u[kUnknowns];
    for (int k = 0; k < kUnknowns; ++k) u[k] = {x[k], way[k]};
    const VekTriple<Series> ball = this->formula_.LocateCentre(u);
    for (int i = 0, param = 0; i < 2; param += this->formula_.sides[i++].GetNumberOfParams()) {
      VekBlendMotion contact, normal;
      this->formula_.sides[i].EvalAlong(x + param, way + param, kStraight, contact, normal);
      const double square = contact.first.SquareNorm();
      if (!(square > fastest)) continue;
      fastest = square, along = 0;
      for (int k = 0; k < 3; ++k) along += ball.x[k].first * contact.first[k];
    }
    return fastest > 0 ? along / fastest : 1;
  }
  // How much of its growth counts at a place of the spine.
  Series EvalShare(const Series& place) const {
    Series share = 1;
    for (const Still& still : stills_)
      share = share *
              VekRise((place.value < still.from ? Series(still.from) - place : place - still.to) * (1 / still.fade));
    return share;
  }
  // Which way the centre goes when the ball grows by 1 and does nothing else: away from the middle of its contacts.
  VekTriple<Series> FindGrowth(const double* x, const Circle& circle, const VekTriple<Series>& ball,
                               const Series& radius) const {
    VekTriple<Series> away = ball;
    for (int i = 0, param = 0; i < 2; param += this->formula_.sides[i++].GetNumberOfParams()) {
      VekBlendMotion contact, normal;
      this->formula_.sides[i].EvalAlong(x + param, circle.tangent + param, circle.bend + param, contact, normal);
      for (int k = 0; k < 3; ++k) away.x[k] = away.x[k] - Series(0.5 * contact.value[k], 0.5 * contact.first[k]);
    }
    return away * (radius / (away * away));
  }
  // `sense`: in which the solution runs; null for any. Without its motion only the place is right, and the growth.
  Circle Locate(const double* x, const double* sense, bool withMotion) const {
    auto& equation = const_cast<VekEnvelopeEquation&>(*this);
    Circle circle = {};
    double product = 0, size = 0;
    equation.EvalTangent(x, circle.tangent);
    for (int k = 0; k < kUnknowns && sense; ++k) product += sense[k] * circle.tangent[k], size += sense[k] * sense[k];
    for (int k = 0; k < kUnknowns && product < 0; ++k) circle.tangent[k] = -circle.tangent[k];
    const bool isBent = product * product < kAlong * size;  // towards a point that no ball reaches
    for (int k = 0; k < kUnknowns && isBent; ++k) circle.tangent[k] = sense[k] / std::sqrt(size);
    if (isBent || !withMotion || !equation.EvalSecondDerivative(x, circle.tangent, circle.bend))
      std::fill_n(circle.bend, kUnknowns, 0.0);
    Series u[kUnknowns];
    for (int k = 0; k < kUnknowns; ++k) u[k] = {x[k], circle.tangent[k], circle.bend[k]};
    VekTriple<Series> ball, way;
    Series radius;
    if (withMotion) {
      ball = this->formula_.LocateCentre(u), radius = this->formula_.EvalRadius(u);
    } else {
      using First = VekGradient<1>;  // needs one derivative of the supports less
      First v[kUnknowns];
      for (int k = 0; k < kUnknowns; ++k) v[k].value = x[k], v[k].d[0] = circle.tangent[k];
      const VekTriple<First> at = this->formula_.LocateCentre(v);
      const First size = this->formula_.EvalRadius(v);
      for (int i = 0; i < 3; ++i) ball.x[i] = {at.x[i].value, at.x[i].d[0]};
      radius = {size.value, size.d[0]};
    }
    for (int i = 0; i < 3; ++i) way.x[i] = {ball.x[i].first, ball.x[i].second};
    Series growth(radius.first, radius.second);
    circle.growth = radius.first, circle.growthSpeed = radius.second;
    if (const Series share = EvalShare(u[kUnknowns - 1]); share.value < 1) {
      const Series lost = growth - growth * share;
      way = way - FindGrowth(x, circle, ball, radius) * lost, growth = growth - lost;
    }
    const Series square = way * way;
    const VekTriple<Series> centre = square.value > 0 ? ball - way * (radius * growth / square) : ball;
    for (int i = 0; i < 3; ++i) circle.centre[i] = centre.x[i].value, circle.way[i] = centre.x[i].first;
    return circle;
  }
};
