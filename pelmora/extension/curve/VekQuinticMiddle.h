#pragma once

// The value half way, over a length h, of the quintic that has a value and two derivatives at either end.
inline double VekQuinticMiddle(double h, double a, double a1, double a2, double b, double b1, double b2) {
  return (a + b) / 2 + 5 * h * (a1 - b1) / 32 + h * h * (a2 + b2) / 64;
}
