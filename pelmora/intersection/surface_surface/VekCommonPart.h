#pragma once

#include <array>
#include <vector>

class VekSurSurPair;

// What a smooth cell of one surface has in common with one of the other: where one lies over the other.
//
// Places are (u1, v1, u2, v2).
struct VekCommonPart {
  using Place = std::array<double, 4>;
  struct Side {  // a piece of a side of one cell that runs over the other one
    int k;       // the unknown that is constant there
    // By how many cells each unknown differs beyond it: a side of the other cell may be the same.
    std::array<int, 4> beyond;
    Place start, middle, end;
    double gap;  // between the cells along it
  };
  std::vector<Side> sides;  // none where the common part is no wider than a corner
  double gap = 0;           // the greatest between the cells
  bool areOne = false;      // they keep within the resolution, and don't just begin to part
  Place centre = {};        // of a common part that has sides

  // `low` and `high`: the bounds of both cells. `given`: a place near both.
  static VekCommonPart Find(const VekSurSurPair& pair, const Place& low, const Place& high, const Place& given);
};
