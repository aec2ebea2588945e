#pragma once

#include "PelmoraExport.h"

class VekMathInterval;

// A function over one interval as a polynomial, or a quotient of two, in Bernstein form: |f - num/den| <= error.
//
// The coefficients run from the low end to the high end. Their hull encloses the function, so most questions ("is there
// a root?", "can it come below this?") are answered without an evaluation. Equations build theirs from the forms of the
// curves they borrow: a few sums and products. Operations return false, and leave the form unusable, when the degree
// would exceed kMaxDegree or a denominator may vanish.
struct PELMORA_EXPORT VekMathBernstein {
  static constexpr int kMaxDegree = 24;

  int degree = 0;
  double num[kMaxDegree + 1];  // up to the degree
  int denDegree = -1;          // -1: no denominator
  double den[kMaxDegree + 1];
  double error = 0.0;  // what num/den may differ from the function, in its value

  VekMathBernstein() { num[0] = 0.0; }
  VekMathBernstein(const VekMathBernstein& other) { *this = other; }
  VekMathBernstein& operator=(const VekMathBernstein& other);

  bool IsPolynomial() const { return denDegree < 0; }
  void SetConstant(double value);
  // The polynomial sum of c[k] (x - origin)^k over the interval.
  bool SetPolynomial(int degree, const double* c, double origin, const VekMathInterval& interval);
  // The interpolation of a function by values (and slopes, when given) at the n Chebyshev-Lobatto points of the
  // interval, in increasing order; slopes are taken along the interval's variable. The caller must set `error`.
  bool SetSamples(int n, const double* values, const double* slopes, double length);

  void Scale(double factor);
  void AddConstant(double constant);
  bool Add(const VekMathBernstein& other, double factor = 1.0);  // this + factor * other
  bool Multiply(const VekMathBernstein& other);
  bool Square();
  bool Divide(const VekMathBernstein& other);
  bool Differentiate(double length);  // by the variable of an interval of that length
  // The form over the part [a, b] of the unit interval; a > b reverses it. Parts outside [0, 1] are extrapolated.
  void Restrict(double a, double b);

  // s runs from 0 to 1 over the interval.
  double Eval(double s) const;
  // Bounds of the function, rounding and `error` included. False (and nothing written) when the denominator may vanish.
  bool Hull(double& low, double& high) const;
};
