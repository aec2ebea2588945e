#include "VekMath2x2Matrix.h"

#include <algorithm>

#include "VekTolerance.h"

VekMath2x2Matrix::VekMath2x2Matrix(const VekMathVector2D& a, const VekMathVector2D& b, int flag)
    : m_{{a[0], b[0]}, {a[1], b[1]}} {
  if (flag) std::swap(m_[0][1], m_[1][0]);
}

int VekMath2x2Matrix::Inverse(VekMath2x2Matrix& out) const {
  constexpr double kSingular = 1e-12;
  const double det = Determinant();
  const double size = VekMathVector2D(m_[0][0], m_[1][0]).Norm() * VekMathVector2D(m_[0][1], m_[1][1]).Norm();
  if (!(std::fabs(det) > kSingular * size)) return 0;
  out = VekMath2x2Matrix(m_[1][1] / det, -m_[0][1] / det, -m_[1][0] / det, m_[0][0] / det);
  return 1;
}

int VekMath2x2Matrix::EigenVectors(const VekTolerance& tolerance, double parameter, double* values,
                                   unsigned char* hasVector, VekMathVector2D* vectors) const {
  const double a = m_[0][0], b = m_[0][1], c = m_[1][0], d = m_[1][1];
  const double size = std::max({std::fabs(a), std::fabs(b), std::fabs(c), std::fabs(d)});
  const double band = size * (parameter > 0 ? parameter : tolerance.RelativeEpsilon());
  const double mean = 0.5 * (a + d), half = 0.5 * (a - d);
  const double square = std::fma(half, half, b * c);         // of half the difference of the two values
  const double noise = b * c < 0 ? 1e-15 * half * half : 0;  // what is left where two equal terms cancel
  if (std::fabs(square) <= std::max(0.25 * band * band, noise) || size == 0) {
    values[0] = mean;
    hasVector[0] = std::max({std::fabs(b), std::fabs(c), std::fabs(half)}) <= band;  // else it is no diagonal matrix
    if (hasVector[0]) vectors[0] = VekMathVector2D(1, 0);
    return 1;
  }
  if (square < 0) return 0;
  // The value of larger magnitude without cancellation, the other from the determinant.
  const double root = std::sqrt(square), large = mean + std::copysign(root, mean);
  const double small = (std::fma(a, d, -b * c)) / large;
  values[0] = std::min(large, small);
  values[1] = std::max(large, small);
  for (int i = 0; i < 2; ++i) {
    // (M - value) has rank one: its longer row is the normal of the vector. The difference to the diagonal is taken
    // from `half`, free of the mean.
    const double shift = i == 0 ? -root : root;  // value - mean
    const VekMathVector2D first(half - shift, b), second(c, -half - shift);
    const VekMathVector2D& row = first.SquareNorm() >= second.SquareNorm() ? first : second;
    vectors[i] = VekMathVector2D(-row[1], row[0]);
    vectors[i].Normalize();
    hasVector[i] = 1;
  }
  return 2;
}
