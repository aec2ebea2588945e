#pragma once

#include "PelmoraExport.h"

// The quintic with value f, first derivative d and second derivative s at 0 and at `length`, c[0] = f0 first. The
// precision does not depend on the length; a length of 0 gives the constant f0.
PELMORA_EXPORT void VekMathHermiteQuintic(double f0, double d0, double s0, double f1, double d1, double s1,
                                          double length, double c[6]);
PELMORA_EXPORT void VekMathHermiteShiftedQuintic(double f0, double d0, double s0, double f1, double d1, double s1,
                                                 double length, double c[6]);
// Returns its value at x for the length 1.
PELMORA_EXPORT double VekMathEvalHermiteQuintic(double f0, double d0, double s0, double f1, double d1, double s1,
                                                double x);
// The cubic with these values and slopes at 0 and at `length`.
PELMORA_EXPORT void VekMathPointsToCubic(double f0, double d0, double f1, double d1, double length, double c[4]);

// The value of such a quintic.
inline double VekMathEvalQuintic(const double* c, double s) {
  return c[0] + s * (c[1] + s * (c[2] + s * (c[3] + s * (c[4] + s * c[5]))));
}
