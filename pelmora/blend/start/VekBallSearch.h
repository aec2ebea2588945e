#pragma once

#include "VekBallCell.h"
#include "VekBallPlaces.h"
#include "VekBlendSide.h"
#include "VekKnownTracks.h"
#include "VekMathIntervalND.h"
#include "VekPageList.h"

class VekMathSetOfPointsND;

// Finds places (u1, v1, u2, v2) where a ball of given radius touches two surfaces, or two balls around one centre do,
// at least one on every curve of such places inside the limits, also on those that meet no border.
//
// The centres above each surface form a surface of their own, with the same normals. Both are cut into cells until
// these are nearly flat; each pair of cells that are near each other holds one curve of places at most. Where two flat
// cells are parallel, the balls just fit or just don't; where a support begins to bend more than the ball, its centres
// fold back. There cells are cut further, for loops as small as the model's resolution allows in a bounded time.
//
// At a crease the ball leaves a patch as it leaves a border: a pair of cells gives a place on every stretch between
// such lines.
class VekBallSearch {
 public:
  // `domain`: the limits of both surfaces.
  VekBallSearch(const VekBlendSide& first, const VekBlendSide& second, double radius1, double radius2,
                const VekMathIntervalND& domain);
  bool IsFor(const VekMathIntervalND& domain) const;
  // Appends the places. Those on known curves are needed no more. `beside` gets places beyond the limits by less than
  // the resolution, where no place inside is near: a curve may run all along a limit.
  void Run(VekMathSetOfPointsND& places, const VekKnownTracks& known = {}, VekMathSetOfPointsND* beside = nullptr);
  // Whether there may be a place with one contact on a border of its support: that at the low or the high end of u (0)
  // or v (1). A quick look, to spare a search.
  bool MayStandOnBorder(int support, int k, bool isHigh);

 private:
  struct Cell : VekBallCell {
    double around[3][2];      // all centres above it, along the axes of the model
    bool isMeasured = false;  // what lies far from the other support never is
    bool IsFarFrom(const Cell& other, double slack) const;
    double GetSize() const;  // of the longest side of that
  };
  struct Tree {
    VekBallPlaces places;
    bool isSmooth;  // across its patches
    double sharp;   // what bends within this width is a crease, or an apex
    VekPageList<Cell> cells;
  };
  struct Pair {
    int cells[2];
    int parallelCuts;
  };

  Tree MakeTree(const VekBlendSide& side, double radius, int column) const;
  static void Enclose(const Tree& tree, Cell& cell);
  static void Measure(Tree& tree, Cell& cell);
  static int Cut(Tree& tree, int cell);
  void FindPlaces(const VekBallCell& a, const VekBallCell& b, bool isParallel, const VekKnownTracks& known,
                  VekMathSetOfPointsND& places, VekMathSetOfPointsND* beside) const;
  bool IsAlmostInside(const double* x) const;
  void FindStretches(const VekBallCell& a, const VekBallCell& b, const double* x, VekMathSetOfPointsND& places) const;
  bool Converge(const VekBallCell& a, const VekBallCell& b, double* x, double* tangent = nullptr) const;

  const VekMathIntervalND domain_;
  Tree trees_[2];
};
