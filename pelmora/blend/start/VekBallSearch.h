#pragma once

#include <deque>
#include <vector>

#include "VekBlendSide.h"
#include "VekMathIntervalND.h"

class VekMathSetOfPointsND;

// Finds places (u1, v1, u2, v2) where a ball of given radius touches two surfaces, or two balls around one centre do,
// at least one on every curve of such places inside the limits, also on those that meet no border.
//
// The centres above each surface form a surface of their own, with the same normals. Both are cut into cells until
// these are nearly flat; each pair of cells that are near each other gives at most one place. Where two flat cells are
// parallel, the balls just fit or just don't: there cells are cut further, for loops as small as the model's resolution
// allows in a bounded time.
class VekBallSearch {
 public:
  // `domain`: the limits of both surfaces.
  VekBallSearch(const VekBlendSide& first, const VekBlendSide& second, double radius1, double radius2,
                const VekMathIntervalND& domain);
  // A curve that needs no place any more.
  void AddKnown(const VekMathSetOfPointsND& track);
  void Run(VekMathSetOfPointsND& places);  // appends

 private:
  // A rectangle of parameters with what is known of the centres above it.
  struct Cell {
    double low[2], high[2];
    VekMathVector middle;          // of a sphere around the centres
    double reach = 0;              // its radius
    VekMathVector normal;          // the mean one
    double turn = 10, height = 0;  // how far normals stray from it, and centres from the plane across it
    int axis = 0;                  // it is cut best across this one,
    double cut = 0;                // here
    bool isFlat = false;           // so that it bends in one way at most
    int halves = -1;               // the index of the first of two; -1: not cut yet
  };
  struct Tree {
    VekBlendSide side;
    double distance;
    std::deque<Cell> cells;
  };
  struct Known {
    double x[4];
    bool isFirst;  // of its track
  };
  struct Pair {
    int cells[2];
    int parallelCuts;
  };

  void Measure(const Tree& tree, Cell& cell) const;
  int Cut(Tree& tree, int cell) const;
  bool IsKnown(const Cell& a, const Cell& b) const;
  static bool AreApart(const Cell& a, const Cell& b);
  bool Converge(const Cell& a, const Cell& b, double* x) const;

  Tree trees_[2];
  const VekMathIntervalND domain_;
  std::vector<Known> known_;
};
