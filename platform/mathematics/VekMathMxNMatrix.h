#pragma once

#include "PelmoraExport.h"
#include "VekMathDiagnostic.h"
#include "VekPooled.h"

// A matrix of any size, all 0 at first. Rows and columns count from 0; the coefficients lie row after row without gaps.
// Up to 64 of them (8 x 8) lie inside the object: no heap.
class PELMORA_EXPORT VekMathMxNMatrix : public VekPooled {
 public:
  VekMathMxNMatrix(int rows, int columns);
  VekMathMxNMatrix(const VekMathMxNMatrix&);
  VekMathMxNMatrix& operator=(const VekMathMxNMatrix&);  // size included
  virtual ~VekMathMxNMatrix();

  int GetRows() const { return rows_; }
  int GetColumns() const { return columns_; }
  double GetCoef(int i, int j) const { return data_[i * columns_ + j]; }  // unchecked, as all element access
  double GetCoef(int k) const { return data_[k]; }
  void SetCoef(int i, int j, double value) { data_[i * columns_ + j] = value; }
  double* GetData() { return data_; }
  const double* GetData() const { return data_; }

  double SchurNorm() const;  // the square root of the sum of the squares
  // Computes this = U * diag(W) * V'. W gets min(rows, columns) values in descending order. U is rows x that number. V
  // is square with all its columns: those after the last value span the null space. V is orthonormal to rounding, and
  // so are the columns of U for non-zero values; the columns for zero values are completed.
  VekMathDiagnostic SVD(VekMathMxNMatrix& U, double* W, VekMathMxNMatrix& V) const;

 protected:
  void Resize(int rows, int columns);  // all 0 afterwards

 private:
  void Adopt(int rows, int columns);
  static constexpr int kInside = 64;
  int rows_ = 0, columns_ = 0;
  double* data_ = own_;  // own_, or the heap above 64 coefficients
  double own_[kInside];
};
