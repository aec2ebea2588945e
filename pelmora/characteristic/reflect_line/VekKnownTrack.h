#pragma once

#include <vector>

#include "VekBoundTree.h"
#include "VekReflectPlane.h"

// A track that is asked for many places: only the chords near these are looked at. Borrows the track.
class VekKnownTrack {
 public:
  using Track = VekMathSetOfPointsNDWithVectors;

  VekKnownTrack(const VekReflectPlane& plane, const Track& track)
      : plane_(plane), track_(track), chords_(GetBoxes(plane, track)) {}

  // `orOnArc`: beside a fold no search finds the line, and only the arcs of the track tell where it is.
  bool Holds(const double* x, bool orOnArc = false) const;
  // Whether it holds all of another track. Marches along a fold end early: one is left out only when all of it is
  // known.
  bool Covers(const Track& other) const;
  VekMathBox GetBox() const;  // (u, v, 0) of all places on it

 private:
  struct Box {  // around all places that can lie between the ends of a chord
    double low[2], high[2];
    void Join(const Box& other) {
      for (int k = 0; k < 2; ++k) low[k] = std::min(low[k], other.low[k]), high[k] = std::max(high[k], other.high[k]);
    }
  };
  static std::vector<Box> GetBoxes(const VekReflectPlane& plane, const Track& track);

  const VekReflectPlane& plane_;
  const Track& track_;
  VekBoundTree<Box> chords_;
};
