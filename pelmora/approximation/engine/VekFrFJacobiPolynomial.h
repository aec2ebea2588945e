#pragma once

#include <vector>

// The basis in which an arc is fitted, over t from -1 to 1: 2 q + 2 polynomials that carry the values and the first q
// derivatives at both ends, then polynomials that vanish there to that order.
class VekFrFJacobiPolynomial {
 public:
  static constexpr int kMaxOrder = 2;    // of q
  static constexpr int kMaxDegree = 20;  // powers of t lose digits beyond it
  // With as many of Gauss's points as a fit of that degree needs.
  VekFrFJacobiPolynomial(int order, int maxDegree);

  int GetOrder() const { return order_; }
  int GetMaxDegree() const { return maxDegree_; }
  const std::vector<double>& GaussAbscissae() const { return abscissae_; }  // increasing

  // Coefficients of the powers of t, row after row, from the end data: rows of value and derivatives by t at -1, then
  // at 1.
  void HermiteCoefficients(int dimension, const double* const* ends, double* coefficients) const;
  // Adds what brings the polynomial nearest to the function, whose values at Gauss's points are given, without changing
  // the ends. Terms whose sum cannot exceed `negligible` in any coordinate are left out. Returns the degree.
  int AddResidual(int dimension, const double* values, double negligible, double* coefficients) const;

 private:
  int order_, maxDegree_;
  const std::vector<double>& abscissae_;
  const double* weights_;  // a row for each polynomial, over the positive abscissae
};

// The value at t of a polynomial whose coefficients stand row after row.
void VekFrFEvalPolynomial(double t, int degree, int dimension, const double* coefficients, double* value);
