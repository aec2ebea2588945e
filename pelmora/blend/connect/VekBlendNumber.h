/*
 * Lets one templated formula give values or derivatives by carrying derivatives through the
 * arithmetic by the chain rule. The function templates compute value, slope and second derivative
 * at x.value and hand them to Apply, where each number type keeps what it can use. Overloads for
 * double return the bare value. The vector template is built on the same operators, so a formula
 * on points differentiates as one on numbers does.
 */
#pragma once

#include <cmath>

// Numbers that carry derivatives, so that a formula is written once: with doubles it gives values, with VekGradient the
// Jacobian, with VekBlendSeries the derivatives along a path.

// A value with its partial derivatives by N unknowns.
template <int N>
struct VekGradient {
  double value = 0, d[N] = {};
  VekGradient() = default;
  // Implicit, so that a plain number can stand in a formula as a constant: its derivatives stay
  // zero.
  VekGradient(double v) : value(v) {}
  // f(x), from its value and its slope there; the second derivative is for VekBlendSeries.
  VekGradient Apply(double f, double slope, double) const { return Mix(f, slope, *this, 0); }
  friend VekGradient operator+(const VekGradient& a, const VekGradient& b) { return a.Mix(a.value + b.value, 1, b, 1); }
  friend VekGradient operator-(const VekGradient& a, const VekGradient& b) {
    return a.Mix(a.value - b.value, 1, b, -1);
  }
  friend VekGradient operator*(const VekGradient& a, const VekGradient& b) {
    return a.Mix(a.value * b.value, b.value, b, a.value);
  }
  friend VekGradient operator/(const VekGradient& a, const VekGradient& b) {
    // With a = 6 and b = 2 the value is 3, and the derivatives are weighted by 0.5 for a and -1.5
    // for b.
    return a.Mix(a.value / b.value, 1 / b.value, b, -a.value / (b.value * b.value));
  }

 private:
  VekGradient Mix(double f, double own, const VekGradient& b, double other) const {
    VekGradient r(f);
    for (int k = 0; k < N; ++k) r.d[k] = own * d[k] + other * b.d[k];
    return r;
  }
};

// A value with two derivatives by one parameter.
struct VekBlendSeries {
  double value = 0, first = 0, second = 0;
  VekBlendSeries() = default;
  VekBlendSeries(double v, double d1 = 0, double d2 = 0) : value(v), first(d1), second(d2) {}
  // The second derivative needs the squared first one too: squaring 3 + 2t at t = 0 has slope 6
  // and bend 2, which gives {9, 12, 8}.
  VekBlendSeries Apply(double f, double slope, double bend) const {
    return {f, slope * first, slope * second + bend * first * first};
  }
  friend VekBlendSeries operator+(const VekBlendSeries& a, const VekBlendSeries& b) {
    return {a.value + b.value, a.first + b.first, a.second + b.second};
  }
  friend VekBlendSeries operator-(const VekBlendSeries& a, const VekBlendSeries& b) {
    return {a.value - b.value, a.first - b.first, a.second - b.second};
  }
  friend VekBlendSeries operator*(const VekBlendSeries& a, const VekBlendSeries& b) {
    return {a.value * b.value, a.first * b.value + a.value * b.first,
            a.second * b.value + 2 * a.first * b.first + a.value * b.second};
  }
  friend VekBlendSeries operator/(const VekBlendSeries& a, const VekBlendSeries& b) {
    const double inverse = 1 / b.value, square = inverse * inverse;
    return a * b.Apply(inverse, -square, 2 * square * inverse);
  }
};

inline double VekGetValue(double x) { return x; }
template <class Real>
double VekGetValue(const Real& x) {
  return x.value;
}

inline double VekSqrt(double x) { return std::sqrt(x); }
template <class Real>
Real VekSqrt(const Real& x) {
  // Derivatives need x above 0, as both divisions are by the root. At 4 the slope is 0.25 and the
  // bend -0.03125.
  const double root = std::sqrt(x.value);
  return x.Apply(root, 0.5 / root, -0.25 / (root * x.value));
}

inline double VekAtLeast(double x, double least) { return x < least ? least : x; }
template <class Real>
Real VekAtLeast(const Real& x, double least) {
  // Below the bound the result is a constant, so its derivatives drop to zero at once.
  return x.value < least ? Real(least) : x;
}

// Rises from 0 to 1 as x does, and is flat before and behind: with two derivatives.
template <class Real>
Real VekRise(const Real& x) {
  // Written as a negation so that NaN gives 0 too. The polynomial 10x^3 - 15x^4 + 6x^5 is 0.5 at
  // 0.5.
  if (!(VekGetValue(x) > 0)) return Real(0);
  if (VekGetValue(x) >= 1) return Real(1);
  return x * x * x * (Real(10) - x * Real(15) + x * x * Real(6));
}

inline double VekSin(double x) { return std::sin(x); }
template <class Real>
Real VekSin(const Real& x) {
  const double sine = std::sin(x.value);
  return x.Apply(sine, std::cos(x.value), -sine);
}

// Zero counts as positive, so that the result can serve as a factor.
inline double VekSign(double x) { return x < 0 ? -1 : 1; }
template <class Real>
double VekSign(const Real& x) {
  return VekSign(x.value);
}

// Points and directions in formulas.
template <class Real>
struct VekTriple {
  Real x[3];
  friend VekTriple operator+(const VekTriple& a, const VekTriple& b) {
    return {{a.x[0] + b.x[0], a.x[1] + b.x[1], a.x[2] + b.x[2]}};
  }
  friend VekTriple operator-(const VekTriple& a, const VekTriple& b) {
    return {{a.x[0] - b.x[0], a.x[1] - b.x[1], a.x[2] - b.x[2]}};
  }
  friend VekTriple operator*(const VekTriple& a, const Real& f) { return {{a.x[0] * f, a.x[1] * f, a.x[2] * f}}; }
  friend Real operator*(const VekTriple& a, const VekTriple& b) {
    return a.x[0] * b.x[0] + a.x[1] * b.x[1] + a.x[2] * b.x[2];
  }
  // In C++ this operator binds more weakly than + and *, so a cross product inside a sum needs
  // parentheses.
  friend VekTriple operator^(const VekTriple& a, const VekTriple& b) {
    return {{a.x[1] * b.x[2] - a.x[2] * b.x[1], a.x[2] * b.x[0] - a.x[0] * b.x[2], a.x[0] * b.x[1] - a.x[1] * b.x[0]}};
  }
  Real Norm() const { return VekSqrt(*this * *this); }
  VekTriple Unit() const {
    VekTriple unit = *this * (Real(1) / Norm());
    // Only number types that have KeepWithin take this step; double and the two types above skip
    // it.
    if constexpr (requires { unit.x[0].KeepWithin(1); })
      for (Real& coordinate : unit.x) coordinate.KeepWithin(1);
    return unit;
  }
};
