#pragma once

#include "PelmoraExport.h"

// Tables of the polynomials (1 - t^2)^(q + 1) P_i(t), orthonormal on [-1, 1], q from -1 to 4. They let a function be
// approximated without touching its ends' first q derivatives. Made at first use; null for another q.
struct PELMORA_EXPORT VekMathJacobiPolynomialXWeights {
  static const double* GetMaxValuesDB(int q);
  static const double* GetWeightsDB(int q);
  static const double* GetWeightsDB0(int q);
  static const double* GetTransMatrix(int q);
};
