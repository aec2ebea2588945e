#include "VekCrest.h"

#include <algorithm>
#include <cmath>

VekCrest::VekCrest(const int degree[2], const double* b, int across, double side)
    : samples(degree[0] + degree[1] + 1),
      n_(degree[across]),
      m_(degree[1 - across]),
      step_(across == 0 ? degree[1] + 1 : 1),
      next_(across == 0 ? 1 : degree[1] + 1),
      b_(b),
      side_(side) {
  for (const int end : {0, 1}) {
    for (int i = 0; i <= n_; ++i) line[i] = side * b[end * m_ * next_ + i * step_];
    VekBernstein::Derivative(line, n_, slope);
    const bool isAtEnd = slope[0] <= 0 || slope[n_ - 1] >= 0;
    ends[end] = !isAtEnd ? VekBernstein::FindZero(slope, n_ - 1, 0, 1, 0) : slope[0] > 0 ? 1 : 0;
    low = std::min(low, isAtEnd ? -INFINITY : VekBernstein::Eval(line, n_, ends[end]));
  }
}

void VekCrest::Follow() {
  double values[VekBernstein::kMostCoefficients], slopes[VekBernstein::kMostCoefficients],
      shares[VekBernstein::kMostCoefficients];
  for (int i = 0; i < samples; ++i) {
    const double s = VekBernstein::LobattoPoint(samples, i);
    double jet[3];
    VekBernstein::GetShares(m_, s, shares);
    for (int k = 0; k <= n_; ++k) {
      line[k] = 0;
      for (int j = 0; j <= m_; ++j) line[k] += side_ * shares[j] * b_[k * step_ + j * next_];
    }
    VekBernstein::EvalTwoDerivatives(line, n_, std::lerp(ends[0], ends[1], s), jet);
    values[i] = jet[0], slopes[i] = jet[1];
  }
  VekBernstein::Interpolate(values, nullptr, samples, line), VekBernstein::Interpolate(slopes, nullptr, samples, slope);
}

bool VekCrest::KeepsAbove(double least) {
  if (low <= least || samples > VekBernstein::kMaxDegree) return false;
  Follow();
  return *std::min_element(line, line + samples) > least;
}
