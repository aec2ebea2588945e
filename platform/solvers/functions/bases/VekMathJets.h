/*
 * Collects a function's value and derivatives into one array and combines such arrays by the
 * chain, quotient and square rules, up to order 3. Of fills the jets; the templates then work on
 * them entry by entry, alike for numbers and intervals. In two variables the entries run f, fx,
 * fy, fxx, fxy, fyy, fxxx, fxxy, fxyy, fyyy.
 */
#pragma once

#include "VekMathFunctionX.h"
#include "VekMathFunctionXY.h"
#include "VekMathInterval.h"

// Jets (a value with its derivatives) of any function, and the rules of calculus on them, for numbers and intervals.
namespace VekMathJet {

inline void Of(const VekMathFunctionX& f, double t, int order, double* jet) {
  if (order == 0) {
    jet[0] = f.Eval(t);
    return;
  }
  // The option bits tell what is wanted: at order 1 jet + 2 is passed along, but its bit is not
  // set.
  f.Eval(t, order == 1 ? VekEvalUpToFirst : VekEvalUpToSecond, jet, jet + 1, jet + 2);
  if (order == 3) jet[3] = f.EvalThirdDeriv(t);
}
inline void Of(const VekMathFunctionX& f, const VekMathInterval& t, int order, VekMathInterval* jet) {
  f.Eval(t,
         order == 0   ? VekEvalRange
         : order == 1 ? VekEvalRange | VekEvalFirstRange
                      : VekEvalRange | VekEvalFirstRange | VekEvalSecondRange,
         jet, jet + 1, jet + 2);
  if (order == 3) jet[3] = f.EvalThirdDeriv(t);
}
inline void Of(const VekMathFunctionXY& f, double x, double y, int order, double* jet) {
  if (order == 0)
    jet[0] = f.Eval(x, y);
  else if (order < 3)
    f.Eval(x, y, order == 1 ? VekEvalUpToFirst : VekEvalUpToSecond, jet, jet + 1, jet + 2, jet + 3, jet + 4, jet + 5);
  else
    f.EvalUpToThirdDeriv(x, y, jet, jet + 1, jet + 2, jet + 3, jet + 4, jet + 5, jet + 6, jet + 7, jet + 8, jet + 9);
}
inline void Of(const VekMathFunctionXY& f, const VekMathInterval& x, const VekMathInterval& y,
               const VekTolerance& tolerance, int order, VekMathInterval* jet) {
  // Meant for orders up to 2: entries 6 to 9 are not written, as VekMathFunctionXY has no images
  // of third derivatives.
  jet[0] = f.Eval(x, y, tolerance);
  if (order > 0) jet[1] = f.EvalFirstDerivX(x, y, tolerance), jet[2] = f.EvalFirstDerivY(x, y, tolerance);
  if (order > 1) {
    jet[3] = f.EvalSecondDerivX2(x, y, tolerance);
    jet[4] = f.EvalSecondDerivXY(x, y, tolerance);
    jet[5] = f.EvalSecondDerivY2(x, y, tolerance);
  }
}

// Of the three coordinates of a surface, side by side: derivative k of coordinate c at 3 * k + c.
inline void Of(const VekMathFunctionXY* const xyz[3], double x, double y, int order, double* jet) {
  // The first coordinate decides for all three. The jet needs 3 * kSizes[order] entries; fxy (k =
  // 4) of the third coordinate lies at 14.
  if (xyz[0]->EvalTogether(xyz, x, y, order, jet)) return;
  constexpr int kSizes[4] = {1, 3, 6, 10};
  for (int c = 0; c < 3; ++c) {
    double own[10];
    Of(*xyz[c], x, y, order, own);
    for (int k = 0; k < kSizes[order]; ++k) jet[3 * k + c] = own[k];
  }
}

inline double SquareOf(double x) { return x * x; }
// A plain product would treat the factors as independent: [-1, 1] times itself gives [-1, 1],
// though squares lie in [0, 1].
inline VekMathInterval SquareOf(const VekMathInterval& x) { return square(x); }
inline constexpr int kSize[4] = {1, 3, 6, 10};  // of a jet in two variables, by order

// `outer` has the derivatives of f at g(t), `inner` is the jet of g.
template <class T>
void Chain(const T* outer, const T* inner, int order, T* jet) {
  // With g1 saved and the high orders written first, jet may be the same array as outer or inner.
  // For u^2 of t^3 at t = 1, outer 1, 2, 2, 0 and inner 1, 3, 6, 6 give 1, 6, 30, 120.
  const T g1 = order > 0 ? inner[1] : T();
  jet[0] = outer[0];
  if (order > 2) jet[3] = outer[3] * (g1 * SquareOf(g1)) + 3.0 * (outer[2] * (g1 * inner[2])) + outer[1] * inner[3];
  if (order > 1) jet[2] = outer[2] * SquareOf(g1) + outer[1] * inner[2];
  if (order > 0) jet[1] = outer[1] * g1;
}

// numerator / denominator, with the reciprocal of the denominator given.
template <class T>
void Quotient(const T* n, const T* d, const T& reciprocal, int order, T* q) {
  // Each order solves the product rule for n = q * d and needs the lower ones first. So q may
  // overwrite n but not d. For 1 / t at t = 2 this gives 0.5, -0.25, 0.25, -0.375.
  q[0] = n[0] * reciprocal;
  if (order > 0) q[1] = (n[1] - q[0] * d[1]) * reciprocal;
  if (order > 1) q[2] = (n[2] - 2.0 * (q[1] * d[1]) - q[0] * d[2]) * reciprocal;
  if (order > 2) q[3] = (n[3] - 3.0 * (q[2] * d[1] + q[1] * d[2]) - q[0] * d[3]) * reciprocal;
}

// sum += f^2.
template <class T>
void AddSquare(const T* f, int order, T* sum) {
  // The caller sets sum beforehand, and it must not be f, whose low entries are read again.
  sum[0] = sum[0] + SquareOf(f[0]);
  if (order > 0) sum[1] = sum[1] + 2.0 * (f[0] * f[1]);
  if (order > 1) sum[2] = sum[2] + 2.0 * (SquareOf(f[1]) + f[0] * f[2]);
  if (order > 2) sum[3] = sum[3] + 2.0 * (3.0 * (f[1] * f[2]) + f[0] * f[3]);
}

template <class T>
void QuotientXY(const T* n, const T* d, const T& r, int order, T* q) {
  // As in Quotient, d[0] is not read: the caller must rule out a zero denominator before forming
  // r.
  q[0] = n[0] * r;
  if (order > 0) q[1] = (n[1] - q[0] * d[1]) * r, q[2] = (n[2] - q[0] * d[2]) * r;
  if (order > 1) {
    q[3] = (n[3] - 2.0 * (q[1] * d[1]) - q[0] * d[3]) * r;
    q[4] = (n[4] - q[1] * d[2] - q[2] * d[1] - q[0] * d[4]) * r;
    q[5] = (n[5] - 2.0 * (q[2] * d[2]) - q[0] * d[5]) * r;
  }
  if (order > 2) {
    q[6] = (n[6] - 3.0 * (q[3] * d[1] + q[1] * d[3]) - q[0] * d[6]) * r;
    q[7] = (n[7] - q[3] * d[2] - 2.0 * (q[4] * d[1] + q[1] * d[4]) - q[2] * d[3] - q[0] * d[7]) * r;
    q[8] = (n[8] - q[5] * d[1] - 2.0 * (q[4] * d[2] + q[2] * d[4]) - q[1] * d[5] - q[0] * d[8]) * r;
    q[9] = (n[9] - 3.0 * (q[5] * d[2] + q[2] * d[5]) - q[0] * d[9]) * r;
  }
}

}  // namespace VekMathJet
