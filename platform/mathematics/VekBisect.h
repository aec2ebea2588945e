#pragma once

// A place between two numbers where something ends, enclosed up to rounding.
struct VekBisection {
  double inside, outside;  // either may be the greater one
};

// Halves the interval between both numbers until no number lies between them, or as often as asked. `holds` is taken to
// be true at `inside` and false at `outside`, and is called once for each halving.
template <int kHalvings = 50, class Predicate>  // towards 0 there would be a thousand
VekBisection VekBisect(double inside, double outside, Predicate&& holds) {
  for (int k = 0; k < kHalvings; ++k) {
    const double middle = 0.5 * (inside + outside);
    if (middle == inside || middle == outside) break;
    (holds(middle) ? inside : outside) = middle;
  }
  return {inside, outside};
}
