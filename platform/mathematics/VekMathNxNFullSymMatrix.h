#pragma once

#include "VekMathNxNMatrix.h"

class VekMath3x3Matrix;

// A symmetric matrix, for its eigenvalues.
class PELMORA_EXPORT VekMathNxNFullSymMatrix : public VekPooled {
 public:
  explicit VekMathNxNFullSymMatrix(int n) : m_(n) {}
  int GetDimension() const { return m_.GetRows(); }
  double GetCoef(int i, int j) const { return m_.GetCoef(i, j); }
  void SetCoef(int i, int j, double value) { m_.SetCoef(i, j, value), m_.SetCoef(j, i, value); }
  // 0; negative, and nothing changes, when this is not 3x3 or the given matrix is not symmetric.
  int SetData(const VekMath3x3Matrix&);
  // Eigenvector k is COLUMN k of `vectors`, orthonormal also for equal values. `sorted`: ascending values. The accuracy
  // is always full: `epsilon` has no effect.
  VekMathDiagnostic EvalEigenVal(VekMathNxNMatrix& vectors, double* values, double epsilon, int sorted) const;

 private:
  VekMathNxNMatrix m_;
};
