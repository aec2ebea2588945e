#pragma once

#include <algorithm>
#include <cmath>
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
    slowStretches_.clear();
    double x[kUnknowns], way[kUnknowns], placeBefore = 0, excessBefore = 0;
    for (int k = 0; k < track.GetNumberOfPoints(); ++k) {
      track.GetPointWithVector(k, x, way);
      const double place = x[kSpine], excess = MeasureSpeed(x, way) - kLeastSpeed;
      const bool isSlow = excess < 0, wasSlow = excessBefore < 0;
      const double change =
          excess * excessBefore < 0 ? std::lerp(placeBefore, place, excessBefore / (excessBefore - excess)) : place;
      if (isSlow && !wasSlow) slowStretches_.push_back({change, change, 0});
      if (isSlow || wasSlow) slowStretches_.back().Add(isSlow ? place : change, this->formula_.EvalRadius(x));
      placeBefore = place, excessBefore = excess;
    }
  }
  void EvalCentre(const double* x, const double* d1, const double* d2, VekBlendMotion& centre) const override {
    double square = 0, along = 0;
    for (int k = 0; k < kUnknowns; ++k) square += d1[k] * d1[k], along += d1[k] * d2[k];
    const double speed = std::sqrt(square);
    Motion told = {};
    for (int k = 0; k < kUnknowns && speed > 0; ++k)
      told.tangent[k] = d1[k] / speed, told.bend[k] = (d2[k] - d1[k] * (along / square)) / square;
    told.isBeside = speed > 0 && IsLeaving(x, told.tangent);
    const Circle circle = Locate(x, told, true);
    centre = {circle.centre, circle.way * speed, {}};
    if (speed > 0) centre.second = EvalCentreBend(x, circle) * square + circle.way * (along / speed);
  }
  VekMathVector LocateCentre(const double* x) const override { return Locate(x, {}, false).centre; }

 private:
  static constexpr int kUnknowns = Base::kUnknowns, kSpine = kUnknowns - 1;
  using Series = VekBlendSeries;  // along the solution

  // A part of the spine on which balls stand almost still, and how far on both sides of it that fades out.
  struct SlowStretch {
    double from, to, fade;
    void Add(double place, double width) {
      from = std::min(from, place), to = std::max(to, place), fade = std::max(fade, width);
    }
  };
  // How the unknowns continue: a unit vector, and its derivative. Towards a point that no ball reaches, a track leaves
  // the solution, and the unknowns follow a given motion.
  struct Motion {
    double tangent[kUnknowns], bend[kUnknowns];
    bool isBeside;
  };
  // Where a ball touches what all of them sweep.
  struct Circle {
    VekMathVector centre, way;   // the derivative along the motion
    double growth, growthSpeed;  // of the ball's radius, and its derivative
    Motion motion;
  };

  // How fast the ball goes along, as a part of the speed of the faster contact: below 0 where it runs back.
  double MeasureSpeed(const double* x, const double* way) const {
    double fastest = 0, along = 0;
    Series u[kUnknowns];
    for (int k = 0; k < kUnknowns; ++k) u[k] = {x[k], way[k]};
    const VekTriple<Series> ball = this->formula_.LocateCentre(u);
    for (int i = 0, param = 0; i < 2; param += this->formula_.sides[i++].GetNumberOfParams()) {
      VekBlendMotion contact, normal;
      this->formula_.sides[i].EvalAlong(x + param, way + param, contact, normal);
      const double square = contact.first.SquareNorm();
      if (!(square > fastest)) continue;
      fastest = square, along = 0;
      for (int k = 0; k < 3; ++k) along += ball.x[k].first * contact.first[k];
    }
    return fastest > 0 ? along / fastest : 1;
  }

  // The second derivative of the circle's centre, from places beside this one. At a corner of the law the ball grows in
  // another way on one side, and behind the border of a patch it bends in another way, which is another blend: the side
  // that goes on as it does here counts.
  VekMathVector EvalCentreBend(const double* x, const Circle& here) const {
    constexpr double kSameGrowth = 1e-6, kSameBend = 0.01;  // the latter: as a part of the bend
    constexpr double kClearly = 10;
    const double resolution = this->tolerance_->Resolution();
    VekMathVector bends[2];
    double jumps[2], turns[2];
    for (const int i : {0, 1}) {
      const double step = i == 0 ? resolution : -resolution;
      double y[kUnknowns], turn = 0, most = 0;
      Motion told = here.motion;
      for (int k = 0; k < kUnknowns; ++k) {
        y[k] = x[k] + step * (told.tangent[k] + 0.5 * step * told.bend[k]);
        told.tangent[k] += step * told.bend[k];
      }
      const Circle there = Locate(y, told, true);
      bends[i] = (there.way - here.way) / step;
      jumps[i] = std::fabs(there.growth - here.growth - step * here.growthSpeed);
      for (int k = 0; k < kUnknowns; ++k) {
        turn = std::max(turn, std::fabs(there.motion.bend[k] - here.motion.bend[k]));
        most = std::max({most, std::fabs(there.motion.bend[k]), std::fabs(here.motion.bend[k])});
      }
      turns[i] = turn > kSameBend * most + this->tolerance_->RelativeEpsilon() ? turn : 0;
      if (jumps[i] <= kSameGrowth && turns[i] == 0) return bends[i];
    }
    if (std::fabs(jumps[0] - jumps[1]) > kSameGrowth) return bends[jumps[0] <= jumps[1] ? 0 : 1];
    if (turns[0] > kClearly * turns[1]) return bends[1];
    return jumps[0] <= kSameGrowth || turns[1] > kClearly * turns[0] ? bends[0] : (bends[0] + bends[1]) * 0.5;
  }

  // Without its bend only the circle's place is right.
  Circle Locate(const double* x, const Motion& told, bool withBend) const {
    Circle circle = {};
    circle.motion = told;
    if (!told.isBeside) FollowSolution(x, withBend, circle.motion);
    VekTriple<Series> ball, way;
    Series radius;
    EvalBall(x, circle.motion, withBend, ball, radius);
    for (int i = 0; i < 3; ++i) way.x[i] = {ball.x[i].first, ball.x[i].second};
    Series growth(radius.first, radius.second);
    circle.growth = radius.first, circle.growthSpeed = radius.second;
    if (const Series share = EvalShareOfGrowth({x[kSpine], circle.motion.tangent[kSpine], circle.motion.bend[kSpine]});
        share.value < 1) {
      const Series lost = growth - growth * share;
      way = way - FindWayOfGrowth(x, circle.motion, ball, radius) * lost, growth = growth - lost;
    }
    const Series square = way * way;
    const VekTriple<Series> centre = square.value > 0 ? ball - way * (radius * growth / square) : ball;
    for (int i = 0; i < 3; ++i) circle.centre[i] = centre.x[i].value, circle.way[i] = centre.x[i].first;
    return circle;
  }

  // Whether a track that runs this way through x is none of the solution's.
  bool IsLeaving(const double* x, const double* tangent) const {
    constexpr double kSameWay = 1e-4;  // sine
    double own[kUnknowns], product = 0;
    const_cast<VekEnvelopeEquation&>(*this).EvalTangent(x, own);
    for (int k = 0; k < kUnknowns; ++k) product += own[k] * tangent[k];
    return 1 - product * product > kSameWay * kSameWay;
  }

  // The tangent and bend of the solution at x, in the sense of the motion that is given, if any. Where the supports are
  // parallel the equation tells no bend: the given one stays.
  void FollowSolution(const double* x, bool withBend, Motion& motion) const {
    auto& equation = const_cast<VekEnvelopeEquation&>(*this);
    double own[kUnknowns], product = 0;
    equation.EvalTangent(x, own);
    for (int k = 0; k < kUnknowns; ++k) product += motion.tangent[k] * own[k];
    for (int k = 0; k < kUnknowns; ++k) motion.tangent[k] = product < 0 ? -own[k] : own[k];
    if (withBend) equation.EvalSecondDerivative(x, motion.tangent, motion.bend);
  }

  // The ball's centre and radius as they change along the motion.
  void EvalBall(const double* x, const Motion& motion, bool withBend, VekTriple<Series>& ball, Series& radius) const {
    if (withBend) {
      Series u[kUnknowns];
      for (int k = 0; k < kUnknowns; ++k) u[k] = {x[k], motion.tangent[k], motion.bend[k]};
      ball = this->formula_.LocateCentre(u), radius = this->formula_.EvalRadius(u);
      return;
    }
    using First = VekGradient<1>;  // needs one derivative of the supports less
    First u[kUnknowns];
    for (int k = 0; k < kUnknowns; ++k) u[k].value = x[k], u[k].d[0] = motion.tangent[k];
    const VekTriple<First> centre = this->formula_.LocateCentre(u);
    const First size = this->formula_.EvalRadius(u);
    for (int i = 0; i < 3; ++i) ball.x[i] = {centre.x[i].value, centre.x[i].d[0]};
    radius = {size.value, size.d[0]};
  }

  // How much of the ball's growth counts at a place of the spine.
  Series EvalShareOfGrowth(const Series& place) const {
    Series share = 1;
    for (const SlowStretch& slow : slowStretches_)
      share =
          share * VekRise((place.value < slow.from ? Series(slow.from) - place : place - slow.to) * (1 / slow.fade));
    return share;
  }

  // Which way the centre goes when the ball grows by 1 and does nothing else: away from the middle of its contacts.
  VekTriple<Series> FindWayOfGrowth(const double* x, const Motion& motion, const VekTriple<Series>& ball,
                                    const Series& radius) const {
    VekTriple<Series> away = ball;
    for (int i = 0, param = 0; i < 2; param += this->formula_.sides[i++].GetNumberOfParams()) {
      VekBlendMotion contact, normal;
      this->formula_.sides[i].EvalAlong(x + param, motion.tangent + param, motion.bend + param, contact, normal);
      for (int k = 0; k < 3; ++k) away.x[k] = away.x[k] - Series(0.5 * contact.value[k], 0.5 * contact.first[k]);
    }
    return away * (radius / (away * away));
  }

  std::vector<SlowStretch> slowStretches_;
};
