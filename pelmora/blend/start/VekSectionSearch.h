#pragma once

#include <deque>

#include "VekBallCell.h"
#include "VekBlendSide.h"
#include "VekKnownTracks.h"
#include "VekMathIntervalND.h"
#include "VekSectionCells.h"

// Leads to all blends between two smooth surfaces whose kind reports what its sections are like: cuts both into cells
// until these are nearly flat and as small as a section, and shows each pair that may hold one. There a solver begins
// in the middle; what it finds reports whether to cut on.
class VekSectionSearch {
 public:
  // `size`: of a section. `domain`: begins with the limits of both surfaces.
  VekSectionSearch(const VekBlendSide* sides, const VekMathIntervalND& domain, double size, VekSectionTest mayHold);
  // A place in the middle of the next pair, four parameters. False: there is none left.
  bool Next(double* x);
  // Whether a solution that was found from there is this pair's matter.
  bool IsBeside(const double* x) const;
  // The pair may hold more than what was found, which is no section, or lies beyond a border.
  void CutFurther(bool isBeyond);
  void AddKnown(const VekMathSetOfPointsND& track) { known_.Add(track); }  // a blend that needs no place any more

 private:
  struct Pair {
    int cells[2];
    int parallelCuts = 0, furtherCuts = 0;
  };
  const VekBallCell& GetCell(const Pair& pair, int i) const { return trees_[i][size_t(pair.cells[i])]; }
  int Measure(int side, VekBallCell cell);
  void Cut(const Pair& pair, int side);
  int FindLarger(const Pair& pair) const;
  void FindMiddles(double* x) const;
  int ChooseCut(Pair& pair, const VekSectionCells& cells) const;

  const VekBlendSide* const sides_;
  const double size_;
  const VekSectionTest mayHold_;
  std::deque<VekBallCell> trees_[2];
  std::deque<Pair> pairs_;
  Pair current_ = {};
  int count_ = 0, shown_ = 0;
  VekKnownTracks known_;
};
