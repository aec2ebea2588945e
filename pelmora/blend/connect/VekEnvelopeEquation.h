#pragma once

#include "VekFormulaEquation.h"

// The equation of balls of varying size whose blend shall be smooth: it lies on what all of them sweep. Each ball
// touches that in a circle, which is the section; its centre stands off that of the ball, the more the faster the size
// changes. Base: the equation of the balls. Its formula also tells how large they are:
//
//   template <class Real> Real EvalRadius(const Real* x) const;
template <class Base>
class VekEnvelopeEquation : public Base {
 public:
  using Base::Base;
  void EvalCentre(const double* x, const double* d1, const double* d2, VekBlendMotion& centre) const override {
    const double step = 10 * this->tolerance_->Resolution();  // along the track, for the differences
    const VekMathVector before = Locate(x, d1, d2, -step), behind = Locate(x, d1, d2, step);
    centre.value = Locate(x, d1, d2, 0);
    centre.first = (behind - before) * (0.5 / step);
    centre.second = (behind - centre.value * 2 + before) * (1 / (step * step));
  }

 private:
  VekMathVector Locate(const double* x, const double* d1, const double* d2, double h) const {
    constexpr int kUnknowns = Base::kUnknowns;
    double y[kUnknowns], t[kUnknowns] = {};
    for (int k = 0; k < kUnknowns; ++k) y[k] = x[k] + h * (d1[k] + 0.5 * h * d2[k]);
    const_cast<VekEnvelopeEquation*>(this)->EvalTangent(y, t);
    VekBlendSeries u[kUnknowns];
    for (int k = 0; k < kUnknowns; ++k) u[k] = {y[k], t[k]};
    const VekTriple<VekBlendSeries> ball = this->formula_.LocateCentre(u);
    const VekBlendSeries radius = this->formula_.EvalRadius(u);
    VekMathVector centre, way;
    for (int i = 0; i < 3; ++i) centre[i] = ball.x[i].value, way[i] = ball.x[i].first;
    const double square = way.SquareNorm();
    return square > 0 ? centre - way * (radius.value * radius.first / square) : centre;
  }
};
