#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <vector>

#include "VekHeightPatches.h"

// Lines that are found by the patches through which they pass.
class VekLinesByPatch {
 public:
  using Place = VekHeightPatches::Place;
  struct Foot {
    size_t chord = 0;
    double share = 0, distance = HUGE_VAL;
    Place x{};

    bool IsStart() const { return chord == 0 && share == 0; }
    bool IsEnd(size_t count) const { return chord + 2 >= count && share == 1; }
  };

  struct Line {
    std::vector<Place> places;
    bool isPit = false;                     // it leads down to a single place
    size_t rank = 0;                        // among others
    std::vector<VekMathPoint> points = {};  // there

    const Line& Locate(const VekHeightPatches& heights) {
      if (points.empty())
        for (const Place& x : places) points.push_back(heights.EvalPoint(x));
      return *this;
    }
  };
  // The nearest place on a line, in space.
  static Foot FindFoot(const VekHeightPatches& heights, const Line& line, const Place& x);

  explicit VekLinesByPatch(const VekHeightPatches& heights) : heights_(heights) {}
  void Add(const std::vector<Place>& line, bool isPit = false);
  void Clear() { lines_.clear(), ranks_.clear(); }
  // Whether one of the lines through the patch of a place, or through the next ones, has a property. `isSlim`: those
  // behind slim patches are next ones, too.
  template <class Holds>
  bool HasNear(const Place& x, const Holds& holds, bool isSlim = false) const {
    std::vector<size_t> near;
    const auto [u, v] = std::array{heights_.FindNearPieces(0, x[0], isSlim), heights_.FindNearPieces(1, x[1], isSlim)};
    for (int i = u[0]; i <= u[1]; ++i)
      for (int j = v[0]; j <= v[1]; ++j)
        if (const auto here = ranks_.find({i, j}); here != ranks_.end())
          near.insert(near.end(), here->second.begin(), here->second.end());
    std::sort(near.begin(), near.end());
    near.erase(std::unique(near.begin(), near.end()), near.end());
    return std::ranges::any_of(near, [&](size_t rank) { return holds(lines_[rank].Locate(heights_)); });
  }

 private:
  const VekHeightPatches& heights_;
  mutable std::vector<Line> lines_;  // with their points from the first question on
  std::map<std::array<int, 2>, std::vector<size_t>> ranks_;
};
