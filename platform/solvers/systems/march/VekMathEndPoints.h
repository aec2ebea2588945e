#pragma once

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

#include "VekNumberedValues.h"

// Points that end marches. There may be thousands, and each step of a march asks for those near it.
class VekMathEndPoints {
 public:
  VekMathEndPoints(int dimension, std::vector<double> places) : n_(dimension), places_(std::move(places)) {
    for (int i = 0; i < GetSize(); ++i) sums_.Add(ComputeSum((*this)[i]), static_cast<size_t>(i));
  }

  int GetSize() const { return static_cast<int>(places_.size()) / n_; }
  const double* operator[](int i) const { return &places_[static_cast<size_t>(i * n_)]; }

  // The ranks of those within a distance in the unknowns, and of some others, rising.
  std::vector<int> FindNear(const double* x, double distance) const {
    constexpr double kForRounding = 1.001;
    return Sort(sums_, ComputeSum(x), kForRounding * distance * std::sqrt(0.5 * n_ * (n_ + 1)));
  }

  // Whatever a system takes for one point has heights that differ by no more than `near`.
  void SetHeights(VekNumberedValues heights, double near) {
    heights_ = std::make_shared<const VekNumberedValues>(std::move(heights)), near_ = near;
  }
  bool HasHeights() const { return heights_ != nullptr; }
  std::vector<int> FindNearHeight(double height) const { return Sort(*heights_, height, near_); }

  // The same points with their unknowns in other units.
  VekMathEndPoints Scale(const double* units) const {
    std::vector<double> scaled = places_;
    for (size_t i = 0; i < scaled.size(); ++i) scaled[i] *= units[i % static_cast<size_t>(n_)];
    VekMathEndPoints points(n_, std::move(scaled));
    points.heights_ = heights_, points.near_ = near_;
    return points;
  }

 private:
  double ComputeSum(const double* x) const {  // uneven, so that few points have nearly the same
    double sum = 0;
    for (int k = 0; k < n_; ++k) sum += std::sqrt(k + 1.) * x[k];
    return sum;
  }
  static std::vector<int> Sort(const VekNumberedValues& values, double value, double distance) {
    std::vector<int> ranks;
    values.VisitNear(value, distance, [&](size_t i) { ranks.push_back(static_cast<int>(i)); });
    std::sort(ranks.begin(), ranks.end());
    return ranks;
  }

  int n_;
  std::vector<double> places_;
  VekNumberedValues sums_;
  std::shared_ptr<const VekNumberedValues> heights_;  // null: they are not known
  double near_ = 0;
};
