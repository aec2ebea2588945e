/*
 * Fits a spline to rows of numbers by least squares, in two stages. The constructor needs only
 * knots and places: it tabulates the basis values and factors the normal equations of the inner
 * poles. Solve then adds up right-hand sides and substitutes twice, so one object serves many sets
 * of rows. The two end poles are not unknowns but copies of the first and last row.
 */
#include "VekFrFSplineFit.h"

#include <algorithm>
#include <cmath>

#include "VekBSpline.h"
#include "VekKnotVector.h"

VekFrFSplineFit::VekFrFSplineFit(const VekKnotVector& knots, const std::vector<double>& places)
    : degree_(knots.GetDegree()), count_(knots.GetNumberOfControlPoints()) {
  const VekBSpline spline{degree_, 0, knots.GetFlatKnots(), {}};
  const int band = degree_ + 1, inner = std::max(count_ - 2, 0);
  for (const double place : places) {
    const int span = spline.FindSpan(place);
    first_.push_back(span - degree_);
    basis_.resize(basis_.size() + band);
    VekBSplineBasis(spline.knots.data(), degree_, span, place, 0, basis_.data() + basis_.size() - band);
  }
  // The normal matrix is symmetric, so only its upper band is kept: a row for each inner pole, a
  // column for each distance from the diagonal. Pole p is unknown p - 1. With degree 3, poles 5
  // and 7 meet in row 4 at offset 2, which is factor_[18].
  factor_.assign(static_cast<size_t>(inner) * band, 0.0);
  for (size_t i = 0; i < places.size(); ++i)
    for (int j = 0; j < band; ++j)
      for (int k = j; k < band; ++k) {
        const int row = first_[i] + j - 1;
        if (row >= 0 && row + k - j < inner) factor_[row * band + k - j] += basis_[i * band + j] * basis_[i * band + k];
      }
  // Cholesky in place: the band becomes U, where U transposed times U is the matrix. Rows before i
  // - degree do not reach column i.
  for (int i = 0; i < inner; ++i) {
    double* row = factor_.data() + i * band;
    for (int k = std::max(0, i - degree_); k < i; ++k) {
      const double* above = factor_.data() + k * band;
      for (int j = i; j <= std::min(k + degree_, inner - 1); ++j) row[j - i] -= above[i - k] * above[j - k];
    }
    const double pivot = std::sqrt(std::max(row[0], 1e-300));
    for (int j = 0; j < band; ++j) row[j] /= pivot;
  }
}

std::vector<double> VekFrFSplineFit::Solve(const std::vector<double>& rows, int width) const {
  const int band = degree_ + 1, inner = std::max(count_ - 2, 0);
  std::vector<double> poles(static_cast<size_t>(count_) * width, 0.0);
  std::copy(rows.begin(), rows.begin() + width, poles.begin());
  std::copy(rows.end() - width, rows.end(), poles.end() - width);
  double* free = poles.data() + width;
  std::vector<double> rest(width);
  for (size_t i = 0; i < first_.size(); ++i) {
    const double* basis = basis_.data() + i * band;
    std::copy(rows.begin() + i * width, rows.begin() + (i + 1) * width, rest.begin());
    // What the fixed end poles contribute at this place is taken off first, so the inner poles fit
    // only the remainder.
    for (int j = 0; j < band; ++j)
      if (const int pole = first_[i] + j; pole == 0 || pole == count_ - 1)
        for (int c = 0; c < width; ++c) rest[c] -= basis[j] * (pole == 0 ? rows[c] : rows[rows.size() - width + c]);
    for (int j = 0; j < band; ++j)
      if (const int row = first_[i] + j - 1; row >= 0 && row < inner && basis[j] != 0)
        for (int c = 0; c < width; ++c) free[row * width + c] += basis[j] * rest[c];
  }
  // Forward with U transposed, then backward with U. Both overwrite the right-hand sides, so each
  // row must find its predecessors finished.
  for (int i = 0; i < inner; ++i) {
    double* row = free + i * width;
    for (int k = std::max(0, i - degree_); k < i; ++k)
      for (int c = 0; c < width; ++c) row[c] -= factor_[k * band + i - k] * free[k * width + c];
    for (int c = 0; c < width; ++c) row[c] /= factor_[i * band];
  }
  for (int i = inner - 1; i >= 0; --i) {
    double* row = free + i * width;
    for (int j = 1; j < band && i + j < inner; ++j)
      for (int c = 0; c < width; ++c) row[c] -= factor_[i * band + j] * free[(i + j) * width + c];
    for (int c = 0; c < width; ++c) row[c] /= factor_[i * band];
  }
  return poles;
}
