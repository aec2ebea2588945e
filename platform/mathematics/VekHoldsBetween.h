#pragma once

#include <algorithm>
#include <iterator>

// Whether something holds all the way between two places. `holds(share)` is asked at uneven distances, from 0 to 1:
// waves, windings and petals come back at even ones.
template <class Holds>
bool VekHoldsBetween(const Holds& holds) {
  constexpr double kShares[] = {0.471339, 0.243717, 0.762108, 0.127163, 0.889342, 0.388951, 0.636704};
  return std::all_of(std::begin(kShares), std::end(kShares), holds);
}
