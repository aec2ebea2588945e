/*
 * Tries the point where the gradient vanishes first and takes it when the form is clearly convex
 * and the point lies in the rectangle. Otherwise each of the four sides is searched as a problem
 * in one variable.
 */
#include "VekMinimizeQuadratic.h"

#include <algorithm>
#include <cmath>

double VekMinimizeQuadratic(const double slope[2], const double bend[3], const double low[2], const double high[2],
                            double at[2]) {
  const double determinant = bend[0] * bend[2] - bend[1] * bend[1];
  // The bound is relative, so a nearly singular form, whose division would magnify rounding, goes
  // to the borders.
  if (bend[0] > 0 && determinant > 1e-14 * bend[0] * bend[2]) {
    const double x = (bend[1] * slope[1] - bend[2] * slope[0]) / determinant;
    const double y = (bend[1] * slope[0] - bend[0] * slope[1]) / determinant;
    if (x >= low[0] && x <= high[0] && y >= low[1] && y <= high[1]) {
      at[0] = x, at[1] = y;
      // There the quadratic term is minus half the linear one: slope 2 and bend 4 give x = -0.5
      // and value -0.5.
      return 0.5 * (slope[0] * x + slope[1] * y);
    }
  }
  double least = HUGE_VAL;
  for (int k = 0; k < 2; ++k) {  // the borders at which variable k is fixed
    const int j = 1 - k;
    for (const double fixed : {low[k], high[k]}) {
      const double rise = slope[j] + bend[1] * fixed, curve = bend[2 * j];
      const double start = fixed * (slope[k] + 0.5 * bend[2 * k] * fixed);
      double free;
      if (curve > 0)
        free = std::clamp(-rise / curve, low[j], high[j]);
      else
        free = low[j] * (rise + 0.5 * curve * low[j]) <= high[j] * (rise + 0.5 * curve * high[j]) ? low[j] : high[j];
      const double value = start + free * (rise + 0.5 * curve * free);
      if (value < least) least = value, at[k] = fixed, at[j] = free;
    }
  }
  return least;
}
