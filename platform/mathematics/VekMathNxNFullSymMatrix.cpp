/*
 * Fills a symmetric matrix from a 3x3 one and finds eigenvalues and eigenvectors by Jacobi
 * rotations. The rotations work on a copy and are gathered in a second matrix that starts as the
 * identity, so its columns become the eigenvectors while the copy turns diagonal. Both outputs are
 * written only after convergence.
 */
#include "VekMathNxNFullSymMatrix.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "VekMath3x3Matrix.h"

int VekMathNxNFullSymMatrix::SetData(const VekMath3x3Matrix& matrix) {
  constexpr double kSymmetric = 1e-12;
  if (GetDimension() != 3) return -1;
  const double allowed = kSymmetric * matrix.InfiniteNorm();
  // Tests all pairs before anything is stored, so a refusal leaves the old coefficients. The
  // negated comparison also refuses NaN, for which every comparison is false.
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < i; ++j)
      if (!(std::fabs(matrix.GetCoef(i, j) - matrix.GetCoef(j, i)) <= allowed)) return -1;
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j <= i; ++j) SetCoef(i, j, 0.5 * (matrix.GetCoef(i, j) + matrix.GetCoef(j, i)));
  return 0;
}

VekMathDiagnostic VekMathNxNFullSymMatrix::EvalEigenVal(VekMathNxNMatrix& vectors, double* values, double,
                                                        int sorted) const {
  constexpr int kSweeps = 40;  // ten do for the sizes in use
  const int n = GetDimension();
  VekMathNxNMatrix a(m_), v(n);
  for (int i = 0; i < n; ++i) v.SetCoef(i, i, 1);
  // Two-sided Jacobi: each rotation clears one pair of coefficients. Relative to its own diagonal elements, so that
  // small eigenvalues keep their accuracy.
  const double nothing = 1e-20 * m_.SchurNorm();
  if (!std::isfinite(nothing)) return VekMathNoConvergence;
  bool changed = true;
  for (int sweep = 0; changed && sweep < kSweeps; ++sweep) {
    changed = false;
    for (int p = 0; p + 1 < n; ++p)
      for (int q = p + 1; q < n; ++q) {
        const double pq = a.GetCoef(p, q), pp = a.GetCoef(p, p), qq = a.GetCoef(q, q);
        if (std::fabs(pq) <= std::max(nothing, 1e-17 * std::sqrt(std::fabs(pp)) * std::sqrt(std::fabs(qq)))) continue;
        changed = true;
        // The tangent is the smaller root of t * t + 2 * ratio * t = 1, so no rotation exceeds 45
        // degrees. With pp = qq = 2 and pq = 1 the ratio is 0 and the tangent 1, and the diagonal
        // becomes 1 and 3.
        const double ratio = (qq - pp) / (2 * pq);
        const double tangent = std::copysign(1 / (std::fabs(ratio) + std::sqrt(1 + ratio * ratio)), ratio);
        const double cosine = 1 / std::sqrt(1 + tangent * tangent), sine = tangent * cosine;
        for (int k = 0; k < n; ++k) {
          if (k != p && k != q) {
            const double kp = a.GetCoef(k, p), kq = a.GetCoef(k, q);
            const double toP = cosine * kp - sine * kq, toQ = sine * kp + cosine * kq;
            a.SetCoef(k, p, toP), a.SetCoef(p, k, toP);
            a.SetCoef(k, q, toQ), a.SetCoef(q, k, toQ);
          }
          const double vp = v.GetCoef(k, p), vq = v.GetCoef(k, q);
          v.SetCoef(k, p, cosine * vp - sine * vq);
          v.SetCoef(k, q, sine * vp + cosine * vq);
        }
        a.SetCoef(p, p, pp - tangent * pq);
        a.SetCoef(q, q, qq + tangent * pq);
        a.SetCoef(p, q, 0), a.SetCoef(q, p, 0);
      }
  }
  // The flag is still set only when the last permitted sweep had to rotate.
  if (changed) return VekMathNoConvergence;
  std::vector<int> order(n);
  for (int k = 0; k < n; ++k) order[k] = k;
  if (sorted)
    std::stable_sort(order.begin(), order.end(), [&](int i, int j) { return a.GetCoef(i, i) < a.GetCoef(j, j); });
  // Values and columns are picked through the same order, so column k keeps belonging to value k.
  VekMathNxNMatrix result(n);
  for (int k = 0; k < n; ++k) {
    values[k] = a.GetCoef(order[k], order[k]);
    for (int i = 0; i < n; ++i) result.SetCoef(i, k, v.GetCoef(i, order[k]));
  }
  vectors = result;
  return VekMathOK;
}
