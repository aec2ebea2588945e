/*
 * Computes the squared length of the cross product of a surface's two first derivatives, and the
 * derivatives of that square. Every order therefore needs the surface one order higher. Sum builds
 * the normal and its derivatives by the product rule from pairs of places in the surface jets, and
 * Dot turns them into results. The interval form encloses the value from the first derivatives and
 * leaves the rest to the base class; the grid form does so for second derivatives.
 */
#include "VekNormalSquareNormFunction.h"

#include <algorithm>

#include "VekMathInterval.h"
#include "VekMathJets.h"
#include "VekMathParts.h"

namespace {

template <class T>
void Cross(const T* a, const T* b, T* out) {
  out[0] = a[1] * b[2] - a[2] * b[1];
  out[1] = a[2] * b[0] - a[0] * b[2];
  out[2] = a[0] * b[1] - a[1] * b[0];
}
double Dot(const double* a, const double* b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; }

// A derivative of Sx x Sy: the sum of products of derivatives of S, given by their places in the jets.
void Sum(const double s[10][3], std::initializer_list<std::pair<int, int>> pairs, double* out) {
  // Places are 1 Sx, 2 Sy, 3 Sxx, 4 Sxy, 5 Syy, then 6 Sxxx, 7 Sxxy, 8 Sxyy, 9 Syyy. The order
  // within a pair matters, as swapping it changes the sign. A term that occurs twice is listed
  // twice.
  out[0] = out[1] = out[2] = 0.0;
  for (const auto& [a, b] : pairs) {
    double product[3];
    Cross(s[a], s[b], product);
    for (int i = 0; i < 3; ++i) out[i] += product[i];
  }
}

}  // namespace

VekNormalSquareNormFunction::VekNormalSquareNormFunction(const VekMathFunctionXY* X, const VekMathFunctionXY* Y,
                                                         const VekMathFunctionXY* Z, const VekTolerance& tolerance)
    : VekMathJetFunctionXY(tolerance, 0, 1), S_{X, Y, Z} {
  // Starts with all eight bits set, so that the loop leaves the options common to the three
  // coordinates.
  int native = 0xFF;
  for (const VekMathFunctionXY*& s : S_) {
    if (!s) {
      VekOzmnull();
      VekMathGetNeutralPart(s);
    }
    native &= VekMathNativeOptions(*s);
  }
  // Each order takes one more of the surface; the third derivatives count as offered where the second ones are.
  native_ = VekEvalValue | (native & VekEvalSecond ? VekEvalFirst | VekEvalSecond : 0) |
            (native & VekEvalFirstRange ? VekEvalRange : 0);
}

int VekNormalSquareNormFunction::GetDirectComponents(int n, const VekMathFunctionGeneral** components) const {
  if (n >= 3 && components) std::copy_n(S_, 3, components);
  return 3;
}

void VekNormalSquareNormFunction::EvalJet(double x, double y, int order, double* jet) const {
  // Place 0, the surface point itself, is never filled, and no pair may name it. With ten places,
  // order can be 2 at most.
  double s[10][3];
  for (int i = 0; i < 3; ++i) {
    double own[10];
    VekMathJet::Of(*S_[i], x, y, order + 1, own);
    for (int k = 1; k < VekMathJet::kSize[order + 1]; ++k) s[k][i] = own[k];
  }
  double n[3], nx[3], ny[3], second[3];
  // For S = (2x, 3y, 0) the derivatives are (2, 0, 0) and (0, 3, 0), so n = (0, 0, 6) and the
  // value is 36.
  Sum(s, {{1, 2}}, n);
  jet[0] = Dot(n, n);
  if (order < 1) return;
  // The product rule on Sx x Sy: Sxx x Sy + Sx x Sxy.
  Sum(s, {{3, 2}, {1, 4}}, nx);
  Sum(s, {{4, 2}, {1, 5}}, ny);
  jet[1] = 2.0 * Dot(n, nx);
  jet[2] = 2.0 * Dot(n, ny);
  if (order < 2) return;
  Sum(s, {{6, 2}, {3, 4}, {3, 4}, {1, 7}}, second);
  jet[3] = 2.0 * (Dot(nx, nx) + Dot(n, second));
  Sum(s, {{7, 2}, {3, 5}, {1, 8}}, second);  // Sxy x Sxy is null
  jet[4] = 2.0 * (Dot(nx, ny) + Dot(n, second));
  Sum(s, {{8, 2}, {4, 5}, {4, 5}, {1, 9}}, second);
  jet[5] = 2.0 * (Dot(ny, ny) + Dot(n, second));
}

void VekNormalSquareNormFunction::EvalJet(const VekMathInterval& x, const VekMathInterval& y,
                                          const VekTolerance& tolerance, int order, VekMathInterval* jet) const {
  VekMathInterval dx[3], dy[3], n[3];
  for (int i = 0; i < 3; ++i)
    dx[i] = S_[i]->EvalFirstDerivX(x, y, tolerance), dy[i] = S_[i]->EvalFirstDerivY(x, y, tolerance);
  Cross(dx, dy, n);
  jet[0] = square(n[0]) + square(n[1]) + square(n[2]);
  if (order > 0) {
    // The qualified names call the base class directly instead of dispatching to an override.
    jet[1] = VekMathFunctionXY::EvalFirstDerivX(x, y, tolerance);
    jet[2] = VekMathFunctionXY::EvalFirstDerivY(x, y, tolerance);
  }
  if (order > 1) {
    jet[3] = VekMathFunctionXY::EvalSecondDerivX2(x, y, tolerance);
    jet[4] = VekMathFunctionXY::EvalSecondDerivXY(x, y, tolerance);
    jet[5] = VekMathFunctionXY::EvalSecondDerivY2(x, y, tolerance);
  }
}

void VekNormalSquareNormFunction::EvalGrid(int nx, const double* x, int ny, const double* y, int options, double* f,
                                           double* fx, double* fy, double* fxx, double* fxy, double* fyy) const {
  // Third derivatives have no grid form.
  if (options & VekEvalSecond) return VekMathBasisFunctionXY::EvalGrid(nx, x, ny, y, options, f, fx, fy, fxx, fxy, fyy);
  if (!(options & VekEvalUpToFirst)) return;
  // First derivatives of the result need second derivatives of the surface, so six places are used
  // instead of three.
  const int n = nx * ny, size = options & VekEvalFirst ? 6 : 3;
  VekMathSmallArray<double, 600> room(3 * size * n);
  double* part[3][6] = {};
  for (int i = 0; i < 3; ++i) {
    for (int k = 0; k < size; ++k) part[i][k] = room.Data() + (i * size + k) * n;
    // Masks 6 and 2 ask for derivatives without values, hence the null pointer for the value.
    S_[i]->EvalGrid(nx, x, ny, y, size == 6 ? 6 : 2, nullptr, part[i][1], part[i][2], part[i][3], part[i][4],
                    part[i][5]);
  }
  for (int at = 0; at < n; ++at) {
    double s[10][3], normal[3], slope[3];
    for (int i = 0; i < 3; ++i)
      for (int k = 1; k < size; ++k) s[k][i] = part[i][k][at];
    Sum(s, {{1, 2}}, normal);
    // f, fx and fy may each be null even if their option is set; such a result is skipped.
    if (options & VekEvalValue && f) f[at] = Dot(normal, normal);
    if (!(options & VekEvalFirst)) continue;
    if (fx) Sum(s, {{3, 2}, {1, 4}}, slope), fx[at] = 2.0 * Dot(normal, slope);
    if (fy) Sum(s, {{4, 2}, {1, 5}}, slope), fy[at] = 2.0 * Dot(normal, slope);
  }
}

VekMathFunctionXY* VekNormalSquareNormFunction::Duplicate() const { return new VekNormalSquareNormFunction(*this); }
