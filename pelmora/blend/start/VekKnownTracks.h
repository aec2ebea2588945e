#pragma once

#include <cfloat>

#include "VekBoundTree.h"
#include "VekMathInterval.h"

class VekMathSetOfPointsND;
struct VekBallCell;

// Curves in the four parameters of two surfaces, and that of a spine if there is one, that a search has found, and
// needs no more places of.
class VekKnownTracks {
 public:
  void Add(const VekMathSetOfPointsND& track);
  // Whether a chord of one passes through the inner part of both cells, where it belongs to this part of the spine.
  bool PassThrough(const VekBallCell& a, const VekBallCell& b,
                   const VekMathInterval& onSpine = {-DBL_MAX, DBL_MAX}) const;
  // Whether a place lies on one, as far as cells of this size see.
  bool Hold(const VekBallCell& a, const VekBallCell& b, const double* x) const;

 private:
  struct Chord {
    double from[5] = {}, to[5] = {};
    double low[5], high[5];  // around both ends; of a tree, around all chords
    void Join(const Chord& other);
  };
  VekBoundTree<Chord> chords_;  // of all of them
};
