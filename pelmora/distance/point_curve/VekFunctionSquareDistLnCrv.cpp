/*
 * Computes the squared distance from a curve to a line as the squared length of d x (C - O), where
 * O is a point on the line and d its direction. Nothing is divided by the length of d, so the
 * value is the true squared distance when d has length 1. Numbers and intervals use the three
 * cross product components, while the Bernstein form reaches the same value from two squares.
 */
#include "pelmora/distance/VekFunctionSquareDistLnCrv.h"

#include <cmath>

#include "VekMathBernstein.h"
#include "VekMathInterval.h"

VekFunctionSquareDistLnCrv::VekFunctionSquareDistLnCrv(VekSoftwareConfiguration* configuration,
                                                       const VekMathFunctionX* const* xyz, const VekMathPoint& origin,
                                                       const VekMathDirection& direction, const VekTolerance& tolerance)
    : VekMathCombinedFunctionX(tolerance, 2, 1), c_(3, xyz), configuration_(configuration) {
  for (int i = 0; i < 3; ++i) o_[i] = origin[i], d_[i] = direction[i];
}

bool VekFunctionSquareDistLnCrv::IsOption(int options) const {
  return !(options & ~(VekEvalUpToSecond | VekEvalRange | VekEvalFirstRange)) && c_[0].IsOption(options) &&
         c_[1].IsOption(options) && c_[2].IsOption(options);
}

void VekFunctionSquareDistLnCrv::Eval(const double& t, int options, double* f, double* df, double* d2f) const {
  // A derivative of the square also needs the lower orders of the curve, so they are asked for
  // together.
  const int orders = options & VekEvalSecond ? 7 : options & VekEvalFirst ? 3 : 1;
  double v[3][3] = {};  // by order: C - O, C', C''
  for (int i = 0; i < 3; ++i) {
    c_[i].Eval(t, orders, &v[0][i], &v[1][i], &v[2][i]);
    v[0][i] -= o_[i];
  }
  double square = 0, first = 0, second = 0;
  for (int i = 0; i < 3; ++i) {
    const int j = (i + 1) % 3, k = (i + 2) % 3;
    const double w = d_[j] * v[0][k] - d_[k] * v[0][j], w1 = d_[j] * v[1][k] - d_[k] * v[1][j],
                 w2 = d_[j] * v[2][k] - d_[k] * v[2][j];
    // For d = (0, 0, 1) and C - O = (1, 2, 9) the components w are -2, 1 and 0, so square is 5;
    // the 9 along the line does not count. first and second are half the derivatives.
    square += w * w, first += w * w1, second += w1 * w1 + w * w2;
  }
  if (options & VekEvalValue && f) *f = square;
  if (options & VekEvalFirst && df) *df = 2 * first;
  if (options & VekEvalSecond && d2f) *d2f = 2 * second;
}

VekMathInterval VekFunctionSquareDistLnCrv::Eval(const VekMathInterval& t) const {
  const VekMathInterval v[3] = {c_[0].Eval(t) - o_[0], c_[1].Eval(t) - o_[1], c_[2].Eval(t) - o_[2]};
  VekMathInterval sum(0, 0);
  for (int i = 0; i < 3; ++i) {
    const int j = (i + 1) % 3, k = (i + 2) % 3;
    sum = sum + square(d_[j] * v[k] - d_[k] * v[j]);
  }
  return sum;
}

VekMathInterval VekFunctionSquareDistLnCrv::EvalFirstDeriv(const VekMathInterval& t) const {
  VekMathInterval v[3], v1[3], sum(0, 0);
  for (int i = 0; i < 3; ++i) {
    c_[i].Eval(t, VekEvalRange | VekEvalFirstRange, &v[i], &v1[i], nullptr);
    v[i] = v[i] - o_[i];
  }
  for (int i = 0; i < 3; ++i) {
    const int j = (i + 1) % 3, k = (i + 2) % 3;
    sum = sum + (d_[j] * v[k] - d_[k] * v[j]) * (d_[j] * v1[k] - d_[k] * v1[j]);
  }
  return 2. * sum;
}

// The sum of two squares: the components of C - O along two directions perpendicular to the line.
bool VekFunctionSquareDistLnCrv::GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const {
  VekMathBernstein shifted[3];
  for (int i = 0; i < 3; ++i) {
    if (!c_[i].GetBernstein(interval, shifted[i])) return false;
    shifted[i].AddConstant(-o_[i]);
  }
  const VekMathVector d(d_[0], d_[1], d_[2]);
  const double size = d.Norm();
  // The axis on which d is smallest is far from parallel to d, so the cross product below cannot
  // come close to zero for a unit d. For d = (0, 0, 1) the x axis is taken, and across becomes (0,
  // 1, 0) and (-1, 0, 0).
  int least = 0;
  for (int i = 1; i < 3; ++i)
    if (std::fabs(d_[i]) < std::fabs(d_[least])) least = i;
  VekMathVector across[2];
  across[0] = d ^ VekMathVector(least == 0, least == 1, least == 2);
  across[0].Normalize();
  // This must come before across[0] is scaled: with d of length 2 it would otherwise have length 4
  // instead of 2, and the two squares would not carry equal weight.
  across[1] = d ^ across[0];  // as long as d
  across[0] = across[0] * size;
  for (int k = 0; k < 2; ++k) {
    VekMathBernstein part;
    part.SetConstant(0);
    for (int i = 0; i < 3; ++i)
      if (!part.Add(shifted[i], across[k][i])) return false;
    // Squaring doubles the degree, so a cubic curve gives a form of degree 6.
    if (!part.Square()) return false;
    if (k == 0)
      out = part;
    else if (!out.Add(part))
      return false;
  }
  return true;
}

VekMathFunctionX* VekFunctionSquareDistLnCrv::Duplicate() const { return new VekFunctionSquareDistLnCrv(*this); }
