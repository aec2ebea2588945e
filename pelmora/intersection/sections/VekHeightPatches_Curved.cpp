// The distance from balls and cylinders, made from the heights above the planes of their frame.

#include <algorithm>
#include <cmath>

#include "VekHeightPatches.h"
#include "VekMathBernsteinKernel.h"

namespace {

// A polynomial of u and v: Bernstein coefficients times the binomials. So a product is a sum of products.
struct Form {
  Form(const double* b, int p, int q) : degree{p, q}, terms(static_cast<size_t>((p + 1) * (q + 1))) {
    const double *const u = VekBernstein::Binomials(p), *const v = VekBernstein::Binomials(q);
    for (int i = 0, k = 0; i <= p; ++i)
      for (int j = 0; j <= q; ++j, ++k) terms[static_cast<size_t>(k)] = (b ? b[k] : 1) * u[i] * v[j];
  }
  void AddSquare(const Form& of) {
    const int rows = of.degree[0] + 1, columns = of.degree[1] + 1, row = degree[1] + 1;
    for (int i = 0; i < rows; ++i)
      for (int k = 0; k < rows; ++k)
        for (int j = 0; j < columns; ++j) {
          const double factor = of.terms[static_cast<size_t>(i * columns + j)];
          const double* const other = &of.terms[static_cast<size_t>(k * columns)];
          double* const sum = &terms[static_cast<size_t>((i + k) * row + j)];
          for (int l = 0; l < columns; ++l) sum[l] += factor * other[l];
        }
  }
  void GetCoefficients(double* b) const {
    const double *const u = VekBernstein::InverseBinomials(degree[0]), *const v =
                                                                           VekBernstein::InverseBinomials(degree[1]);
    for (int i = 0, k = 0; i <= degree[0]; ++i)
      for (int j = 0; j <= degree[1]; ++j, ++k) b[k] = terms[static_cast<size_t>(k)] * u[i] * v[j];
  }

  int degree[2];
  std::vector<double> terms;
};

}  // namespace

// Which patches come near, how much rounding may change the distance there, and its degree.
void VekHeightPatches::FindReach() {
  for (const int d : {0, 1}) degree_[d] = 2 * base_[d];
  if (std::max(degree_[0], degree_[1]) > VekBernstein::kMaxDegree) {
    heights_[0].clear();
    return;
  }
  double farthest = cutter_.GetRadius();
  for (int i = 0; i < static_cast<int>(pieces_[0].size()); ++i)
    for (int j = 0; j < static_cast<int>(pieces_[1].size()); ++j) {
      std::array<double, 2> heights[3];
      for (size_t k = 0; k < cutter_.GetFrame().size(); ++k) heights[k] = GetHullBounds(i, j, k);
      const auto [low, high] = cutter_.GetBounds(heights);
      mayReach_.push_back(low <= resolution_ && high >= -resolution_);
      if (mayReach_.back()) farthest = std::max(farthest, high + cutter_.GetRadius());
    }
  constexpr double kRounding = 16 * 0x1p-52;
  noise_ = (noise_ + kRounding * farthest) * farthest / cutter_.GetRadius();
  leastWeight_ *= leastWeight_;
}

void VekHeightPatches::CombineProducts(int i, int j, double* b) const {
  const int p = base_[0], q = base_[1];
  Form squares(nullptr, degree_[0], degree_[1]);
  std::fill(squares.terms.begin(), squares.terms.end(), 0);
  Form weights = squares;
  for (size_t k = 0; k < cutter_.GetFrame().size(); ++k) {
    Combine(i, j, heights_[k], b);
    squares.AddSquare(Form(b, p, q));
  }
  if (!weights_.empty()) Combine(i, j, weights_, b), weights.AddSquare(Form(b, p, q));
  squares.GetCoefficients(b);
  if (!weights_.empty()) weights.GetCoefficients(b + GetSize());
  const double radius = cutter_.GetRadius();
  for (size_t k = 0; k < GetSize(); ++k) {
    const double weight = weights_.empty() ? 1 : b[GetSize() + k];
    b[k] = (b[k] - radius * radius * weight) / (2 * radius) - lift_ * weight;
  }
}
