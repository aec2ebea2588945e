#pragma once

// Where a function is greatest between two values, when it has one maximum there: by golden sections.
template <class Function>
double VekFindPeak(const Function& f, double low, double high, int steps = 40) {
  constexpr double kRatio = 0.6180339887498949;
  double a = high - kRatio * (high - low), b = low + kRatio * (high - low);
  double atA = f(a), atB = f(b);
  for (int i = 0; i < steps; ++i)
    if (atA > atB) {
      high = b, b = a, atB = atA;
      a = high - kRatio * (high - low), atA = f(a);
    } else {
      low = a, a = b, atA = atB;
      b = low + kRatio * (high - low), atB = f(b);
    }
  return atA > atB ? a : b;
}
