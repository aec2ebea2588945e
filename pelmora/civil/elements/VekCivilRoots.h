#pragma once

#include <cmath>

#include "VekMathPolish.h"

// Where a smooth f(x) of one sign change between two places is 0; not a number when f is not one there.
template <class F>
double VekPolishRoot(const F& f, double a, double fa, double b, double fb) {
  constexpr double kAccuracy = 1e-15, kNoise = 0;
  if (fa == 0) return a;
  if (fb == 0) return b;
  if (a > b) std::swap(a, b), std::swap(fa, fb);
  const auto g = [&](double x, double& value, double& slope) { value = f(x), slope = NAN; };
  const double chord = (fb - fa) / (b - a);
  return VekPolishZero(g, a, fa, b, fb, a - fa / chord, chord, kAccuracy * std::max(std::fabs(a), std::fabs(b)),
                       kNoise);
}

// The first x > 0 at which f, which rises from f(0) below the value, reaches it; not a number when f turns back before.
// `guess` is about where it lies.
template <class F>
double VekFindRise(const F& f, double value, double guess) {
  constexpr double kGolden = 0.38196601125010515, kSmall = 1e-9;
  constexpr int kSteps = 200;
  const auto gap = [&](double x) { return f(x) - value; };
  // In even steps, which grow as long as f stays far below.
  const double step = guess / 4;
  double before = 0, x = 0, v = gap(0), b = x, vb = v;
  if (v == 0) return 0;
  if (!(v < 0)) return NAN;
  for (int i = 0; i < kSteps; ++i) {
    before = x, x = b, v = vb;
    b = x + step * std::pow(1.1, i), vb = gap(b);
    if (vb != vb) return NAN;
    if (vb >= 0) return VekPolishRoot(gap, x, v, b, vb);
    if (vb > v) continue;
    // f has a summit between `before` and b; it may still reach the value there.
    for (double a = before, vx = v; b - a > kSmall * b;) {
      const bool isRight = b - x > x - a;
      const double y = isRight ? x + kGolden * (b - x) : x - kGolden * (x - a), vy = gap(y);
      if (vy >= 0) return VekPolishRoot(gap, before, gap(before), y, vy);
      if (vy > vx)
        (isRight ? a : b) = x, x = y, vx = vy;
      else
        (isRight ? b : a) = y;
    }
    return NAN;
  }
  return NAN;
}

// A zero of f beside a guess > 0, found by walking away from it to both sides, in steps that grow; not a number when
// there is none.
template <class F>
double VekFindRootNear(const F& f, double guess) {
  constexpr int kSteps = 60;
  constexpr double kFirst = 1e-4, kGrowth = 1.25;
  double low = guess, high = guess, fl = f(guess), fh = fl, step = kFirst;
  for (int i = 0; i < kSteps; ++i, step *= kGrowth) {
    const double h = high * (1 + step), v = f(h);
    if (v * fh <= 0) return VekPolishRoot(f, high, fh, h, v);
    if (v == v) high = h, fh = v;
    const double l = low / (1 + step), w = f(l);
    if (w * fl <= 0) return VekPolishRoot(f, l, w, low, fl);
    if (w == w) low = l, fl = w;
  }
  return NAN;
}
