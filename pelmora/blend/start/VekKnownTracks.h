#pragma once

#include <vector>

class VekMathSetOfPointsND;
struct VekBallCell;

// Curves in the four parameters of two surfaces that a search has found, and needs no more places of.
class VekKnownTracks {
 public:
  void Add(const VekMathSetOfPointsND& track);
  // Whether a chord of one passes through the inner part of both cells.
  bool PassThrough(const VekBallCell& a, const VekBallCell& b) const;

 private:
  struct Place {
    double x[4];
    bool isFirst;  // of its track
  };
  std::vector<Place> places_;
};
