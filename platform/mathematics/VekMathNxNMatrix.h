#pragma once

#include "VekMathMxNMatrix.h"

// A square matrix with its linear solver. Solves up to N = 8 touch no heap.
class PELMORA_EXPORT VekMathNxNMatrix : public VekMathMxNMatrix {
 public:
  explicit VekMathNxNMatrix(int n) : VekMathMxNMatrix(n, n) {}
  VekMathNxNMatrix(int n, const double* rowMajor);

  // Returns VekMathOK, or VekMathSingularSystem with the output unchanged. The matrix is not changed. Rows are brought
  // to one magnitude first: mixed units (lengths, squared lengths, angles) affect neither the solution nor the
  // singularity test. `mode` is ignored.
  VekMathDiagnostic Solve(double* rhsAndSolution, int mode = 1) const;
  VekMathDiagnostic Solve(const double* rhs, double* x, int mode = 1) const;
  double Determinant() const;
  double DeterminantFast() const;                          // by cofactors up to N = 3
  VekMathDiagnostic Inverse(VekMathNxNMatrix& out) const;  // as Solve; `out` may have any size before
};
