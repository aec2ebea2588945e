#include "VekCrest.h"

#include <algorithm>
#include <cmath>

VekCrest::VekCrest(const int degree[2], const double* b, int across, int side, double least) {
  const int n = degree[across], m = degree[1 - across], samples = n + m + 1, row = degree[1] + 1,
            step = across == 0 ? row : 1, next = across == 0 ? 1 : row;
  if (samples > VekBernstein::kMaxDegree) return;
  for (const int end : {0, 1}) {
    for (int i = 0; i <= n; ++i) line[i] = side * b[end * m * next + i * step];
    VekBernstein::Derivative(line, n, slope);
    const bool isAtEnd = slope[0] <= 0 || slope[n - 1] >= 0;
    ends[end] = !isAtEnd ? VekBernstein::FindZero(slope, n - 1, 0, 1, 0) : slope[0] > 0 ? 1 : 0;
    if (least > -INFINITY && (isAtEnd || VekBernstein::Eval(line, n, ends[end]) <= least)) return;
  }
  double values[VekBernstein::kMostCoefficients], slopes[VekBernstein::kMostCoefficients],
      shares[VekBernstein::kMostCoefficients];
  for (int i = 0; i < samples; ++i) {
    const double s = VekBernstein::LobattoPoint(samples, i);
    double jet[3];
    VekBernstein::GetShares(m, s, shares);
    for (int k = 0; k <= n; ++k) {
      line[k] = 0;
      for (int j = 0; j <= m; ++j) line[k] += side * shares[j] * b[k * step + j * next];
    }
    VekBernstein::EvalTwoDerivatives(line, n, std::lerp(ends[0], ends[1], s), jet);
    values[i] = jet[0], slopes[i] = jet[1];
  }
  VekBernstein::Interpolate(values, nullptr, samples, line), VekBernstein::Interpolate(slopes, nullptr, samples, slope);
  isThere = *std::min_element(line, line + samples) > least;
}
