#pragma once

#include <cmath>

// The length of a way, by that of chords between even places. `eval(share)` gives its places, from 0 to 1. Once it is
// longer than `enough`, the rest is left out.
template <class Eval>
double VekMeasureWay(int chords, const Eval& eval, double enough = HUGE_VAL) {
  double length = 0;
  auto before = eval(0.);
  for (int i = 1; i <= chords && length <= enough; ++i) {
    const auto next = eval(double(i) / chords);
    length += before.DistanceTo(next);
    before = next;
  }
  return length;
}
