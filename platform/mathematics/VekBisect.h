#pragma once

// A place between two numbers where something ends, enclosed up to rounding.
struct VekBisection {
  double inside, outside;  // either may be the greater one
};

// Halves the interval between both numbers until no number lies between them. `holds` is taken to be true at `inside`
// and false at `outside`, and is called once for each halving.
template <class Predicate>
VekBisection VekBisect(double inside, double outside, Predicate&& holds) {
  constexpr int kHalvings = 50;  // towards 0 there would be a thousand
  for (int k = 0; k < kHalvings; ++k) {
    const double middle = 0.5 * (inside + outside);
    if (middle == inside || middle == outside) break;
    (holds(middle) ? inside : outside) = middle;
  }
  return {inside, outside};
}
