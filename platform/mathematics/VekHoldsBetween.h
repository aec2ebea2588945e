#pragma once

#include <algorithm>
#include <iterator>
#include <utility>

// Shares of a way by which it is judged, those that tell most first. Waves, windings and petals come back at even ones.
constexpr double kVekShares[] = {0.471339, 0.243717, 0.762108, 0.127163, 0.889342, 0.388951, 0.636704};

// Whether something holds all the way between two places. `holds(share)` tells it for one between them.
template <class Holds>
bool VekHoldsBetween(const Holds& holds) {
  return std::all_of(std::begin(kVekShares), std::end(kVekShares), holds);
}

// Whether something holds all over a region. `holds(s, t)` tells it for the place at these shares of both directions.
template <class Holds>
bool VekHoldsAllOver(const Holds& holds) {
  double last = *std::rbegin(kVekShares);
  return VekHoldsBetween([&](double share) { return holds(share, std::exchange(last, share)); });
}
