#pragma once

#include <cmath>

#include "VekBall.h"
#include "VekMathInterval.h"

// Arithmetic on truncated Taylor expansions in (u, v). A jet of order N holds the coefficients of du^i dv^j with
// i + j <= N, that is the derivatives divided by i! j!, in the order 1; u, v; uu, uv, vv ... Written once for numbers
// and for intervals: over a rectangle the same formulas give enclosures of all coefficients at once.

constexpr int VekJetSize(int order) { return (order + 1) * (order + 2) / 2; }
constexpr int VekJetIndex(int i, int j) { return (i + j) * (i + j + 1) / 2 + j; }
// i! j! of coefficients 0 to 9: turns Taylor coefficients into derivatives.
inline constexpr double kVekJetFactor[10] = {1, 1, 1, 2, 1, 2, 6, 2, 2, 6};
inline constexpr double kVekInverseFactorial[6] = {1, 1, 1.0 / 2, 1.0 / 6, 1.0 / 24, 1.0 / 120};

// In a corner at which the control points of both borders are doubled, both tangents vanish, and their cross product is
// rounding. Where neither is longer than this, that is to be expected. Squared.
inline constexpr double kVekPerhapsVanished = 1e-14;

namespace VekJetMath {
inline double Square(double x) { return x * x; }
inline VekMathInterval Square(const VekMathInterval& x) { return square(x); }
inline double InverseRoot(double x) { return 1 / std::sqrt(x); }
inline double Inverse(double x) { return 1 / x; }
// The result is huge but finite when 0 is inside.
inline VekMathInterval InverseRoot(const VekMathInterval& x) { return reciprocal(sqrt(x)); }
inline VekMathInterval Inverse(const VekMathInterval& x) { return reciprocal(x); }
inline VekBall Square(const VekBall& x) { return x * x; }
inline VekBall Inverse(const VekBall& x) {
  const double size = std::fabs(x.middle), inverse = 1 / x.middle;
  return {inverse, size > x.reach ? x.reach / (size * (size - x.reach)) + VekBall::kRounding / size : VekMathInfinite};
}
inline VekBall InverseRoot(const VekBall& x) {
  const double root = 1 / std::sqrt(x.middle), low = x.middle - x.reach;
  return {root, low > 0 ? (1 / std::sqrt(low) - root) + 4 * VekBall::kRounding * root : VekMathInfinite};
}
}  // namespace VekJetMath

template <class T, int N>
struct VekJet {
  static constexpr int kSize = VekJetSize(N);
  T c[kSize];

  VekJet() = default;
  explicit VekJet(const T& constant) : c{} { c[0] = constant; }

  VekJet operator+(const VekJet& b) const {
    VekJet r;
    for (int k = 0; k < kSize; ++k) r.c[k] = c[k] + b.c[k];
    return r;
  }
  VekJet operator-(const VekJet& b) const {
    VekJet r;
    for (int k = 0; k < kSize; ++k) r.c[k] = c[k] - b.c[k];
    return r;
  }
  VekJet operator*(double f) const {
    VekJet r;
    for (int k = 0; k < kSize; ++k) r.c[k] = f * c[k];
    return r;
  }
  VekJet operator*(const VekJet& b) const {
    VekJet r;
#pragma GCC unroll 4
    for (int n = 0; n <= N; ++n)
#pragma GCC unroll 4
      for (int j = 0; j <= n; ++j) {
        const int i = n - j;
        T sum = c[0] * b.c[VekJetIndex(i, j)];
#pragma GCC unroll 4
        for (int p = 0; p <= i; ++p)
#pragma GCC unroll 4
          for (int q = p == 0 ? 1 : 0; q <= j; ++q) sum = sum + c[VekJetIndex(p, q)] * b.c[VekJetIndex(i - p, j - q)];
        r.c[VekJetIndex(i, j)] = sum;
      }
    return r;
  }
  // f(this), given the Taylor coefficients of f about the constant term (N + 1 of them).
  VekJet Apply(const T* f) const {
    VekJet step = *this, r(f[N]);
    step.c[0] = T();
    for (int n = N - 1; n >= 0; --n) {
      r = r * step;
      r.c[0] = r.c[0] + f[n];
    }
    return r;
  }
  VekJet Inverse() const {
    T f[N + 1];
    f[0] = VekJetMath::Inverse(c[0]);
    for (int n = 1; n <= N; ++n) f[n] = -(f[n - 1] * f[0]);
    return Apply(f);
  }
  VekJet InverseRoot() const {  // 1 / sqrt
    T f[N + 1];
    f[0] = VekJetMath::InverseRoot(c[0]);
    const T inverse = VekJetMath::Inverse(c[0]);
    for (int n = 1; n <= N; ++n) f[n] = (-(2.0 * n - 1) / (2.0 * n)) * (f[n - 1] * inverse);
    return Apply(f);
  }
  // The derivative along u or v; one order less.
  VekJet<T, N - 1> DerivU() const {
    VekJet<T, N - 1> r;
    for (int n = 0; n < N; ++n)
      for (int j = 0; j <= n; ++j) r.c[VekJetIndex(n - j, j)] = double(n - j + 1) * c[VekJetIndex(n - j + 1, j)];
    return r;
  }
  VekJet<T, N - 1> DerivV() const {
    VekJet<T, N - 1> r;
    for (int n = 0; n < N; ++n)
      for (int j = 0; j <= n; ++j) r.c[VekJetIndex(n - j, j)] = double(j + 1) * c[VekJetIndex(n - j, j + 1)];
    return r;
  }
};

// Three coordinates, stored as surfaces hand them out: coefficient by coefficient.
template <class T, int N>
struct VekJet3 {
  VekJet<T, N> x[3];

  VekJet3() = default;
  explicit VekJet3(const T* jet) {
    for (int k = 0; k < VekJetSize(N); ++k)
      for (int i = 0; i < 3; ++i) x[i].c[k] = jet[3 * k + i];
  }
  void Store(T* jet) const {
    for (int k = 0; k < VekJetSize(N); ++k)
      for (int i = 0; i < 3; ++i) jet[3 * k + i] = x[i].c[k];
  }
  VekJet3 operator+(const VekJet3& b) const { return {x[0] + b.x[0], x[1] + b.x[1], x[2] + b.x[2]}; }
  VekJet3 operator-(const VekJet3& b) const { return {x[0] - b.x[0], x[1] - b.x[1], x[2] - b.x[2]}; }
  VekJet3 operator*(double f) const { return {x[0] * f, x[1] * f, x[2] * f}; }
  VekJet3 operator*(const VekJet<T, N>& f) const { return {x[0] * f, x[1] * f, x[2] * f}; }
  VekJet3 Cross(const VekJet3& b) const {
    return {x[1] * b.x[2] - x[2] * b.x[1], x[2] * b.x[0] - x[0] * b.x[2], x[0] * b.x[1] - x[1] * b.x[0]};
  }
  VekJet<T, N> Dot(const VekJet3& b) const { return x[0] * b.x[0] + x[1] * b.x[1] + x[2] * b.x[2]; }
  VekJet<T, N> SquareNorm() const {
    VekJet<T, N> r = Dot(*this);
    r.c[0] = VekJetMath::Square(x[0].c[0]) + VekJetMath::Square(x[1].c[0]) + VekJetMath::Square(x[2].c[0]);
    return r;
  }
  VekJet3<T, N - 1> DerivU() const { return {x[0].DerivU(), x[1].DerivU(), x[2].DerivU()}; }
  VekJet3<T, N - 1> DerivV() const { return {x[0].DerivV(), x[1].DerivV(), x[2].DerivV()}; }

  VekJet3(const VekJet<T, N>& a, const VekJet<T, N>& b, const VekJet<T, N>& c) : x{a, b, c} {}
};

// Calls f with the order as a compile-time constant: f(std::integral_constant<int, n>). Orders above Max count as Max.
template <int Max, class F>
void VekJetDispatch(int order, F&& f) {
  if constexpr (Max == 0) {
    f(std::integral_constant<int, 0>());
  } else {
    if (order >= Max)
      f(std::integral_constant<int, Max>());
    else
      VekJetDispatch<Max - 1>(order, f);
  }
}
