#pragma once

#include <vector>

#include "VekGrowingBoxes.h"
#include "VekProjectionTracks.h"

// Increasing tracks, found by where their feet are in space. They must outlive this, unchanged: they are measured at
// the first question, which mostly never comes.
class VekTracksByFeet {
 public:
  explicit VekTracksByFeet(const VekProjectionPair& pair, const std::vector<VekProjectionTrack>& tracks = {});
  void Add(const VekMathSetOfPointsNDWithVectors& track) { tracks_.push_back(&track); }
  // Whether one of the tracks has a foot near that of x, for the same parameter of the curve. A place so far beyond an
  // end of a track is compared with that end.
  bool HaveFoot(const double* x, double near, double beyond = 0) const;
  // The ranks of those that may pass through a place, rising.
  std::vector<size_t> FindAround(const double* x) const;

 private:
  struct Chain {  // of neighbours
    size_t track;
    int first, last;
  };
  void MeasureNew() const;
  void Measure(size_t rank) const;

  const VekProjectionPair& pair_;
  std::vector<const VekMathSetOfPointsNDWithVectors*> tracks_;
  mutable size_t measured_ = 0;  // of the tracks
  mutable std::vector<Chain> chains_;
  mutable VekGrowingBoxes boxes_;  // in which the feet of each chain lie
};
