#pragma once

#include <algorithm>
#include <cmath>

// The Taylor coefficients 4 and 5 of N functions whose derivatives are known to the third; coefficients 0 to 3 stand in
// `out` already. `third(t, values)` answers the exact third derivatives. Central differences at two steps combined:
// exact for polynomials up to degree 7. `span` is the length over which the functions keep their formula, `scale` a
// length that matters in the model.
template <int N, class Third>
void VekExpandTail(double t, double span, double scale, int order, const Third& third, double (*out)[N]) {
  if (order <= 3) return;
  const double step = 0.002 * std::min(span, 100 * (std::fabs(t) + scale));
  double d[4][N];
  const double at[4] = {-2 * step, -step, step, 2 * step};
  for (int k = 0; k < 4; ++k) third(t + at[k], d[k]);
  for (int c = 0; c < N; ++c) {
    const double middle = 6 * out[3][c];
    out[4][c] = (8 * (d[2][c] - d[1][c]) - (d[3][c] - d[0][c])) / (12 * step) / 24;
    if (order > 4)
      out[5][c] = (16 * (d[2][c] + d[1][c]) - (d[3][c] + d[0][c]) - 30 * middle) / (12 * step * step) / 120;
  }
}
