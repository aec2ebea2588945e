/*
 * Joins the peaks of a polynomial along two opposite sides of its cell by a straight line, and
 * turns values and cross slopes there into Bernstein coefficients.
 */
#include "VekCrest.h"

#include <algorithm>
#include <cmath>

VekCrest::VekCrest(const int degree[2], const double* b, int across, int side, double least) {
  // On a slanted line both degrees add up: 2 and 3 give degree 5, which 6 samples fix exactly.
  const int n = degree[across], samples = degree[0] + degree[1] + 1;
  if (samples > VekBernstein::kMaxDegree) return;
  for (const int end : {0, 1}) {
    VekBernstein::FixInPatch(b, degree, 1 - across, end, line);
    for (int i = 0; i <= n; ++i) line[i] *= side;
    VekBernstein::Derivative(line, n, slope);
    // The peak is inside only if the slope starts above zero and ends below it.
    const bool isAtEnd = slope[0] <= 0 || slope[n - 1] >= 0;
    ends[end] = !isAtEnd ? VekBernstein::FindZero(slope, n - 1, 0, 1, 0) : slope[0] > 0 ? 1 : 0;
    if (least > -INFINITY && (isAtEnd || VekBernstein::Eval(line, n, ends[end]) <= least)) return;
  }
  double values[VekBernstein::kMostCoefficients], slopes[VekBernstein::kMostCoefficients];
  for (int i = 0; i < samples; ++i) {
    const double s = VekBernstein::LobattoPoint(samples, i);
    double jet[3];
    VekBernstein::FixInPatch(b, degree, 1 - across, s, line);
    VekBernstein::EvalTwoDerivatives(line, n, std::lerp(ends[0], ends[1], s), jet);
    values[i] = side * jet[0], slopes[i] = side * jet[1];
  }
  VekBernstein::Interpolate(values, nullptr, samples, line), VekBernstein::Interpolate(slopes, nullptr, samples, slope);
  // The polynomial never drops below its least coefficient, so this holds between the samples,
  // too.
  isThere = *std::min_element(line, line + samples) > least;
}
