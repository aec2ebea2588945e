/*
 * Lets code that expects plain functions of t work on a planar curve seen through a map. Two
 * objects, one per coordinate, describe the whole image. Values come from the curve first and the
 * map second, and derivatives follow by the chain rule.
 */
#pragma once

#include "VekMathFunctionX.h"
#include "VekMathSystemXY.h"

// One coordinate (0: F, 1: G) of a planar curve (u(t), v(t)) after a map of the plane. Borrows all of them.
class VekMappedCoordinateX : public VekMathFunctionX {
 public:
  VekMappedCoordinateX(const VekMathSystemXY& map, const VekMathFunctionX& u, const VekMathFunctionX& v, int coordinate)
      : map_(map), u_(u), v_(v), isSecond_(coordinate == 1) {}
  const char* IsA() const override { return "VekMappedCoordinateX"; }
  // Refuses a request with a bit beyond value, first and second derivative.
  bool IsOption(int options) const override { return (options & ~VekEvalUpToSecond) == 0; }
  using VekMathFunctionX::Eval;
  using VekMathFunctionX::EvalFirstDeriv;
  using VekMathFunctionX::EvalSecondDeriv;
  double Eval(const double& t) const override {
    const double u = u_.Eval(t), v = v_.Eval(t);
    return isSecond_ ? map_.EvalG(u, v) : map_.EvalF(u, v);
  }
  void Eval(const double& t, int options, double* f, double* df, double* d2f) const override {
    // An output is filled only if it is both asked for and not null.
    if (options & VekEvalValue && f) *f = Eval(t);
    if (options & VekEvalFirst && df) *df = EvalFirstDeriv(t);
    if (options & VekEvalSecond && d2f) *d2f = EvalSecondDeriv(t);
  }
  // With F = x * y, u = t and v = t * t, t = 2 gives 4 * 1 + 2 * 4 = 12, the slope of t cubed.
  double EvalFirstDeriv(const double& t) const override {
    const double u = u_.Eval(t), v = v_.Eval(t), du = u_.EvalFirstDeriv(t), dv = v_.EvalFirstDeriv(t);
    return isSecond_ ? map_.EvalFirstDerivGX(u, v) * du + map_.EvalFirstDerivGY(u, v) * dv
                     : map_.EvalFirstDerivFX(u, v) * du + map_.EvalFirstDerivFY(u, v) * dv;
  }
  double EvalSecondDeriv(const double& t) const override {
    const double u = u_.Eval(t), v = v_.Eval(t), du = u_.EvalFirstDeriv(t), dv = v_.EvalFirstDeriv(t),
                 d2u = u_.EvalSecondDeriv(t), d2v = v_.EvalSecondDeriv(t);
    // The d2u and d2v terms count even where the map is linear. In the example of the first
    // derivative, 2 * 1 * 1 * 4 + 2 * 2 = 12.
    if (isSecond_)
      return map_.EvalSecondDerivGX2(u, v) * du * du + 2 * map_.EvalSecondDerivGXY(u, v) * du * dv +
             map_.EvalSecondDerivGY2(u, v) * dv * dv + map_.EvalFirstDerivGX(u, v) * d2u +
             map_.EvalFirstDerivGY(u, v) * d2v;
    return map_.EvalSecondDerivFX2(u, v) * du * du + 2 * map_.EvalSecondDerivFXY(u, v) * du * dv +
           map_.EvalSecondDerivFY2(u, v) * dv * dv + map_.EvalFirstDerivFX(u, v) * d2u +
           map_.EvalFirstDerivFY(u, v) * d2v;
  }
  // The copy shares the same map and functions, so they must outlive it as well.
  VekMathFunctionX* Duplicate() const override { return new VekMappedCoordinateX(*this); }

 private:
  const VekMathSystemXY& map_;
  const VekMathFunctionX &u_, &v_;
  const bool isSecond_;
};
