#include "VekCubicSplineSlopes.h"

#include <algorithm>
#include <vector>

namespace {
// Solves rows low[i] x[i-1] + mid[i] x[i] + high[i] x[i+1] = x[i] in place; the matrix is diagonally dominant.
void SolveTridiagonal(int n, const std::vector<double>& low, std::vector<double> mid, const std::vector<double>& high,
                      int width, double* x) {
  for (int i = 1; i < n; ++i) {
    const double f = low[i] / mid[i - 1];
    mid[i] -= f * high[i - 1];
    for (int c = 0; c < width; ++c) x[i * width + c] -= f * x[(i - 1) * width + c];
  }
  for (int i = n - 1; i >= 0; --i)
    for (int c = 0; c < width; ++c)
      x[i * width + c] = (x[i * width + c] - (i + 1 < n ? high[i] * x[(i + 1) * width + c] : 0)) / mid[i];
}
}  // namespace

void VekCubicSplineSlopes(int n, const double* t, const double* y, int width, VekCubicSplineEnds ends,
                          const bool* fixed, double* slopes) {
  if (n < 2) return;
  const auto h = [&](int i) { return t[i + 1] - t[i]; };
  const auto chord = [&](int i, int c) { return (y[(i + 1) * width + c] - y[i * width + c]) / h(i); };
  const auto isFixed = [&](int i) { return fixed && fixed[i]; };
  std::vector<double> low(n), mid(n), high(n);
  for (int i = 0; i < n; ++i) {
    double* x = slopes + i * width;
    if (isFixed(i)) {
      mid[i] = 1;
    } else if (i > 0 && i < n - 1) {
      low[i] = h(i), mid[i] = 2 * (h(i - 1) + h(i)), high[i] = h(i - 1);
      for (int c = 0; c < width; ++c) x[c] = 3 * (h(i) * chord(i - 1, c) + h(i - 1) * chord(i, c));
    } else {
      const int near = i == 0 ? 0 : n - 2, next = i == 0 ? 1 : n - 3;
      double& beside = i == 0 ? high[i] : low[i];
      if (n == 2 || ends != VekCubicSplineEnds::kContinued || isFixed(i == 0 ? 1 : n - 2)) {
        // No curvature at the end; beside a fixed slope, too.
        mid[i] = 2, beside = 1;
        for (int c = 0; c < width; ++c) x[c] = 3 * chord(near, c);
      } else if (n == 3 && !isFixed(n - 1 - i)) {
        // Both ends continue the same inner node: of the cubics through three points, the parabola.
        mid[i] = 1;
        for (int c = 0; c < width; ++c)
          x[c] = chord(near, c) + (chord(near, c) - chord(next, c)) * h(near) / (h(near) + h(next));
      } else {
        const double a = h(near), b = h(next), sum = a + b;
        mid[i] = b, beside = sum;
        for (int c = 0; c < width; ++c) x[c] = ((a + 2 * sum) * b * chord(near, c) + a * a * chord(next, c)) / sum;
      }
    }
  }
  if (ends == VekCubicSplineEnds::kPeriodic && n > 2 && !isFixed(0) && !isFixed(n - 1)) {
    // The last node is the first one. The closing corner entries come in by a correction of rank one.
    const int m = n - 1;
    const double a = h(m - 1), b = h(0);
    low[0] = b, mid[0] = 2 * (a + b), high[0] = a;
    for (int c = 0; c < width; ++c) slopes[c] = 3 * (b * chord(m - 1, c) + a * chord(0, c));
    // Row 0: a x[1] + 2(a+b) x[0] + b x[m-1]; row m-1: h(m-1) x[m-2] + ... + h(m-2) x[0].
    const double top = low[0], bottom = isFixed(m - 1) ? 0 : h(m - 2), gamma = -mid[0];
    if (m == 2) {  // two unknowns: corners fall onto the side entries
      high[0] += top, low[1] += bottom;
      SolveTridiagonal(2, low, mid, high, width, slopes);
    } else {
      std::vector<double> middle(mid.begin(), mid.begin() + m), u(m, 0.0);
      middle[0] -= gamma;
      middle[m - 1] -= top * bottom / gamma;
      u[0] = gamma, u[m - 1] = bottom;
      SolveTridiagonal(m, low, middle, high, width, slopes);
      SolveTridiagonal(m, low, middle, high, 1, u.data());
      const double scale = 1 + u[0] + top * u[m - 1] / gamma;
      for (int c = 0; c < width; ++c) {
        const double f = (slopes[c] + top * slopes[(m - 1) * width + c] / gamma) / scale;
        for (int i = 0; i < m; ++i) slopes[i * width + c] -= f * u[i];
      }
    }
    std::copy(slopes, slopes + width, slopes + m * width);
    return;
  }
  SolveTridiagonal(n, low, mid, high, width, slopes);
}

void VekCubicSplineSecondDerivs(int n, const double* t, const double* y, int width, bool periodic, const double* slopes,
                                double* secondDerivs) {
  const auto side = [&](int i, int c, bool atStart) {  // of the piece after node i, at either of its ends
    const double h = t[i + 1] - t[i], chord = (y[(i + 1) * width + c] - y[i * width + c]) / h;
    const double a = slopes[i * width + c], b = slopes[(i + 1) * width + c];
    return atStart ? (6 * chord - 4 * a - 2 * b) / h : (-6 * chord + 2 * a + 4 * b) / h;
  };
  for (int i = 0; i < n; ++i)
    for (int c = 0; c < width; ++c) {
      const bool hasBefore = i > 0 || periodic, hasAfter = i < n - 1 || periodic;
      const double before = hasBefore ? side(i > 0 ? i - 1 : n - 2, c, false) : 0;
      const double after = hasAfter ? side(i < n - 1 ? i : 0, c, true) : 0;
      secondDerivs[i * width + c] = hasBefore && hasAfter ? 0.5 * (before + after) : hasBefore ? before : after;
    }
}
