#pragma once

#include <cmath>

// Dense linear algebra of the solvers, on arrays inside the objects: no heap, up to kRoom unknowns.
// Matrices are stored row by row without gaps.

// Factors of a square matrix whose rows and columns were first brought to one magnitude, so that neither mixed units
// nor an equation multiplied by a constant change the answer or the decision that it is singular.
class VekMathSmallLu {
 public:
  static constexpr int kRoom = 12;

  bool Factor(int n, const double* a);           // false when singular to rounding; the factors must not be used then
  void Solve(const double* b, double* x) const;  // x may be b
  double PivotRatio() const { return ratio_; }   // smallest over largest pivot: about the inverse condition
  int DeterminantSign() const { return sign_; }  // 0 when singular

 private:
  template <int N>
  bool FactorSized(const double* a);
  template <int N>
  void SolveSized(const double* b, double* x) const;

  int n_ = 0, sign_ = 0;
  double ratio_ = 0;
  int order_[kRoom];
  double rows_[kRoom], columns_[kRoom], lu_[kRoom * kRoom];
};

// Singular values w of an m x n matrix, descending, and all n orthonormal columns of v: those beyond the rank span the
// null space. w has n values.
void VekMathSmallSvd(int m, int n, const double* a, double* w, double* v);

// The shortest x among those that minimise |a x - b|. Singular values below `cut` times the largest one count as 0; the
// answer is the number of the others. Rows are brought to one magnitude first, unless they are of one kind, as those of
// the coordinates of a place: then the answer does not depend on the directions of the axes.
int VekMathLeastNorm(int m, int n, const double* a, const double* b, double* x, double cut, bool areOfOneKind = false);

inline double VekMathDot(int n, const double* a, const double* b) {
  double sum = 0;
  for (int k = 0; k < n; ++k) sum += a[k] * b[k];
  return sum;
}

inline double VekMathNorm(int n, const double* a) { return std::sqrt(VekMathDot(n, a, a)); }
