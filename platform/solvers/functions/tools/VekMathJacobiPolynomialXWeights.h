#pragma once

#include "PelmoraExport.h"

// Tables of the polynomials J_i(t) = (1 - t^2)^(q + 1) P_i(t), orthonormal on [-1, 1], for q from -1 to 4. They let a
// function be approximated without touching its values and first q derivatives at the ends. Made at first use; null for
// another q.
struct PELMORA_EXPORT VekMathJacobiPolynomialXWeights {
  // The largest |J_i| on [-1, 1], i from 0 to 60.
  static const double* GetMaxValuesDB(int q);
  // J_i at Gauss's abscissae, times the rule's weights: sums of these with a function's values are its coefficients. A
  // block for each of the rules of N = 8, 10, 15, 20, 25, 30, 40, 50 and 61 points: N - 2 - 2 q rows (i), each with the
  // N / 2 positive abscissae in increasing order.
  static const double* GetWeightsDB(int q);
  // The same at the abscissa 0 of the rules of 15, 25 and 61 points, for the even i alone.
  static const double* GetWeightsDB0(int q);
  // From the basis t^0 ... t^(2 q + 1), J_0, J_1 ... to powers of t: 31 rows of 31 for the even members of the basis,
  // then 31 for the odd ones; row j holds the coefficients of member 2 j (2 j + 1) for the even (odd) powers.
  static const double* GetTransMatrix(int q);
};
