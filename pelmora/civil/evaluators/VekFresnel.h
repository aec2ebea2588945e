#pragma once

// The integrals of cos(u^2) and sin(u^2) from 0 to t, to rounding. Both are odd.
struct VekFresnel {
  double c, s;
  static VekFresnel At(double t);
};
