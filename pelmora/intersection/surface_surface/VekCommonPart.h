#pragma once

#include <array>
#include <vector>

class VekOverlapFollower;
class VekSurSurPair;

// What a smooth cell of one surface has in common with one of the other.
//
// Places are (u1, v1, u2, v2).
struct VekCommonPart {
  using Place = std::array<double, 4>;
  struct Cells {
    Place low, high;  // their bounds
    double near;      // how far apart they may be where they are one, in resolutions
    double beside;    // how far a side may run beside one of the other cell, in resolutions
  };
  struct Side {  // a piece of a side of one cell that lies on the other one
    int k;       // the unknown that is constant there
    bool isHigh;
    Place start, middle, end;
  };
  bool areOne = false;  // they keep that near wherever one lies over the other
  std::vector<Side> sides;

  // `given`: a place that both have, or hardly beside it.
  static VekCommonPart Find(const VekSurSurPair& pair, const VekOverlapFollower& follower, const Cells& cells,
                            const Place& given);
};
