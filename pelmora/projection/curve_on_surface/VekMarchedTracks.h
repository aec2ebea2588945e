#pragma once

#include <vector>

#include "VekGrowingBoxes.h"
#include "VekProjectionTracks.h"

// Branches that were marched already.
class VekMarchedTracks {
 public:
  explicit VekMarchedTracks(const VekProjectionPair& pair) : pair_(pair) {}
  void Add(VekProjectionTrack marched);
  // Whether a place (u, v, w) is on one of them.
  bool Hold(const double* x) const;
  const std::vector<VekProjectionTrack>& GetTracks() const { return tracks_; }

 private:
  struct Chain {  // of neighbours
    size_t track;
    int first, last;
  };
  const VekProjectionPair& pair_;
  std::vector<VekProjectionTrack> tracks_;
  std::vector<VekMathIntervalND>
      parts_;  // smooth, for each track: a branch that goes on behind a crease is another one
  std::vector<Chain> chains_;
  VekGrowingBoxes boxes_;  // where places on each chain can be, as (u, v, w)
};
