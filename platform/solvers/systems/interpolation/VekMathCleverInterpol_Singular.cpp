#include <algorithm>
#include <cfloat>
#include <cmath>
#include <vector>

#include "VekMathCleverInterpol.h"
#include "VekMathMarch.h"
#include "VekOzmnull.h"

namespace {

constexpr int kRoom = VekMathImplicitSystem::kMaxUnknowns;
constexpr int kSamples = 9;

// Weights of the two end positions, slopes and curvatures in a quintic over [0, 1].
void Weights(double s, double* w) {
  const double s2 = s * s, s3 = s2 * s, s4 = s3 * s, s5 = s4 * s;
  w[1] = 10 * s3 - 15 * s4 + 6 * s5;
  w[0] = 1 - w[1];
  w[2] = s - 6 * s3 + 8 * s4 - 3 * s5;
  w[3] = -4 * s3 + 7 * s4 - 3 * s5;
  w[4] = 0.5 * (s2 - 3 * s3 + 3 * s4 - s5);
  w[5] = 0.5 * (s3 - 2 * s4 + s5);
}

}  // namespace

// The free derivatives are fitted by least squares of the distances to the curve at inner places of the arc.
int VekMathCleverInterpol::RunSingular(const double* X0, const double* X1, int mode, double* A0, double* A1, double* A2,
                                       double* A3, double& length, double workTol, double qualityTol, int) {
  constexpr int kGood = 1, kAboveTolerance = 4, kFailed = 8;
  if (!system_ || !X0 || !X1 || !A0 || !A1 || !A2 || !A3) {
    VekOzmnull();
    return kFailed;
  }
  const int n = Unknowns();
  double* const A[4] = {A0, A1, A2, A3};
  double chord = 0;
  for (int k = 0; k < n; ++k) chord += (X1[k] - X0[k]) * (X1[k] - X0[k]);
  chord = std::sqrt(chord);
  if (!(chord > 0)) return kFailed;
  length = chord;
  // A straight start for what is free.
  std::vector<int> open;  // index of the vector times n plus the component
  for (int v = 0; v < 4; ++v) {
    if (!(mode >> v & 1)) continue;
    for (int k = 0; k < n; ++k) {
      A[v][k] = v < 2 ? (X1[k] - X0[k]) / chord : 0;
      open.push_back(v * n + k);
    }
  }
  const int m = static_cast<int>(open.size());
  const auto point = [&](double s, double* x) {
    double w[6];
    Weights(s, w);
    for (int k = 0; k < n; ++k)
      x[k] = w[0] * X0[k] + w[1] * X1[k] + length * (w[2] * A0[k] + w[3] * A1[k]) +
             length * length * (w[4] * A2[k] + w[5] * A3[k]);
  };
  const auto worst = [&] {
    double largest = 0, x[kRoom], step[kRoom];
    for (int i = 1; i <= kSamples; ++i) {
      point(static_cast<double>(i) / (kSamples + 1), x);
      largest = std::max(largest, Offset(x, step));
    }
    return std::isfinite(largest) ? std::sqrt(largest) : DBL_MAX;
  };
  measuring_ = false;
  double error = worst();
  const double target = std::max(0.01 * qualityTol, 1e-3 * workTol);
  double damping = 1e-6;
  for (int round = 0; m > 0 && round < 40 && error > target && error < DBL_MAX; ++round) {
    // Normal equations of: correction at each sample = change of the arc there, across the curve only.
    std::vector<double> normal(static_cast<size_t>(m * m), 0.0), rhs(static_cast<size_t>(m), 0.0), row(rhs);
    for (int i = 1; i <= kSamples; ++i) {
      const double s = static_cast<double>(i) / (kSamples + 1);
      double x[kRoom], step[kRoom], w[6];
      point(s, x);
      Offset(x, step);
      Weights(s, w);
      const double factors[4] = {length * w[2], length * w[3], length * length * w[4], length * length * w[5]};
      for (int k = 0; k < n; ++k) {
        for (int j = 0; j < m; ++j) row[static_cast<size_t>(j)] = open[j] % n == k ? factors[open[j] / n] : 0;
        for (int j = 0; j < m; ++j) {
          if (row[static_cast<size_t>(j)] == 0) continue;
          rhs[static_cast<size_t>(j)] += row[static_cast<size_t>(j)] * step[k];
          for (int l = 0; l < m; ++l)
            normal[static_cast<size_t>(j * m + l)] += row[static_cast<size_t>(j)] * row[static_cast<size_t>(l)];
        }
      }
    }
    const std::vector<double> matrix = normal;
    for (int j = 0; j < m; ++j) normal[static_cast<size_t>(j * m + j)] *= 1 + damping;
    VekMathNxNMatrix system(m, normal.data());
    std::vector<double> kept, change(static_cast<size_t>(m));
    for (const int index : open) kept.push_back(A[index / n][index % n]);
    if (system.Solve(rhs.data(), change.data()) != VekMathOK) return kFailed;
    for (int j = 0; j < m; ++j) A[open[j] / n][open[j] % n] += change[static_cast<size_t>(j)];
    const double next = worst();
    if (next < error) {
      const bool slow = next > 0.9 * error;
      error = next;
      damping = std::max(0.1 * damping, 1e-12);
      if (slow && round > 10) break;
    } else {
      for (int j = 0; j < m; ++j) A[open[j] / n][open[j] % n] = kept[static_cast<size_t>(j)];
      damping *= 100;
      if (damping > 1e6) break;
    }
  }
  if (error == DBL_MAX) return kFailed;
  // The interval as long as the arc, where nothing given fixes its speed.
  if ((mode & 3) == 3) {
    double arc = 0, before[kRoom], x[kRoom];
    std::copy_n(X0, n, before);
    for (int i = 1; i <= 64; ++i) {
      point(i / 64.0, x);
      double square = 0;
      for (int k = 0; k < n; ++k) square += (x[k] - before[k]) * (x[k] - before[k]);
      arc += std::sqrt(square);
      std::copy_n(x, n, before);
    }
    const double ratio = length / arc;
    for (int k = 0; k < n; ++k) {
      A0[k] *= ratio;
      A1[k] *= ratio;
      A2[k] *= ratio * ratio;
      A3[k] *= ratio * ratio;
    }
    length = arc;
  }
  return error <= qualityTol ? kGood : kAboveTolerance;
}
