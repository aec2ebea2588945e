/*
 * Computes power-basis coefficients, constant first, of polynomials that match values and
 * derivatives at both ends of a stretch. The low coefficients come from the start, and the high
 * ones correct what is left at the end.
 */
#include "VekMathHermite.h"

void VekMathHermiteQuintic(double f0, double d0, double s0, double f1, double d1, double s1, double length,
                           double c[6]) {
  c[0] = f0;
  if (length == 0.0) {
    for (int i = 1; i < 6; ++i) c[i] = 0.0;
    return;
  }
  // In the unit variable, from what the parabola at 0 leaves at 1: no large terms cancel.
  const double h = length, h2 = h * h;
  const double a1 = d0 * h, a2 = 0.5 * s0 * h2;
  const double f = f1 - f0 - a1 - a2, d = d1 * h - a1 - 2.0 * a2, s = s1 * h2 - 2.0 * a2;
  c[1] = d0;
  c[2] = 0.5 * s0;
  // With f1 = 1, the other data 0 and length 2, c[3] to c[5] are 1.25, -0.9375 and 0.1875; at 2
  // they add 10 - 15 + 6 = 1.
  c[3] = (10.0 * f - 4.0 * d + 0.5 * s) / (h * h2);
  c[4] = (-15.0 * f + 7.0 * d - s) / (h2 * h2);
  c[5] = (6.0 * f - 3.0 * d + 0.5 * s) / (h * h2 * h2);
}

void VekMathHermiteShiftedQuintic(double f0, double d0, double s0, double f1, double d1, double s1, double length,
                                  double c[6]) {
  VekMathHermiteQuintic(f0, d0, s0, f1, d1, s1, length, c);
}

double VekMathEvalHermiteQuintic(double f0, double d0, double s0, double f1, double d1, double s1, double x) {
  double c[6];
  VekMathHermiteQuintic(f0, d0, s0, f1, d1, s1, 1.0, c);
  return ((((c[5] * x + c[4]) * x + c[3]) * x + c[2]) * x + c[1]) * x + c[0];
}

void VekMathPointsToCubic(double f0, double d0, double f1, double d1, double length, double c[4]) {
  c[0] = f0;
  if (length == 0.0) {
    c[1] = c[2] = c[3] = 0.0;
    return;
  }
  const double h = length, f = f1 - f0 - d0 * h, d = (d1 - d0) * h;
  c[1] = d0;
  // With f1 = 1, the rest 0 and length 2: 0.75 and -0.25, so 3 - 2 = 1 at the end.
  c[2] = (3.0 * f - d) / (h * h);
  c[3] = (d - 2.0 * f) / (h * h * h);
}
