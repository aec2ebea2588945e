#pragma once

#include <vector>

#include "VekMathPoint.h"
#include "VekMathVector.h"

class VekSurLimits;
class VekSurface;

// A place of a surface near a point.
struct VekPtSurPlace {
  double at[2] = {0, 0};  // global parameters
  int patch[2] = {1, 1};
  double squareDistance = 0;
};

// The nearest places of a surface to points, found by leaving out what cannot hold one.
//
// Blocks of patches have boxes. Below a patch the surface is cut into cells; each knows the surface about its middle to
// the second order, and how far the surface may leave that expansion. For a given point the cell therefore has bounds
// of the distance, and of its first and second derivatives, without evaluating anything. A cell is done when the
// distance runs downhill out of it, when nothing in it can be nearer than what is known, or when the distance is convex
// over it: then it holds one minimum, which Newton steps reach. Everything else is halved.
//
// Blocks and cells do not depend on the point, so they are kept: where points have been asked before, a new one costs a
// few evaluations.
class VekPtSurSearch {
 public:
  // For places of a basic surface, mostly within the given limits.
  VekPtSurSearch(const VekSurface& surface, const VekSurLimits& limits);

  // The rectangle of parameters that holds the answers, and the distance up to which they count.
  void SetLimits(const double low[2], const double high[2]);
  void SetMaxDistance(double distance) { maxDistance_ = distance; }

  // The nearest place; `start` may be null and only saves time. Of places that are equally near one is found, that at
  // the start if it is one of them. False when there is none within the distance.
  bool FindNearest(const VekMathPoint& point, const double* start, VekPtSurPlace& nearest);
  // Every place with a neighbourhood in the limits that is nowhere nearer. Where these places form a line or an area,
  // one of them stands for all. They are kept until the next search.
  const std::vector<VekPtSurPlace>& FindAll(const VekMathPoint& point);
  // Whether the last search went as far as it should; otherwise something nearer may exist.
  bool IsComplete() const { return isComplete_; }
  long GetNumberOfEvaluations() const { return evaluations_; }  // of the surface at a place, since the beginning
  long GetNumberOfVisits() const { return visits_; }            // of blocks and cells, by the last search

 private:
  enum Side { kLowU = 1, kHighU = 2, kLowV = 4, kHighV = 8 };
  struct Block {
    VekMathVector axes[3];  // of its box
    double low[3], high[3];
    int first[2], last[2];  // patches
    int part = -1;          // the first of its two parts
    int cell = -1;          // of a single patch
  };
  // In units that make it the square [-1, 1]^2: S(s, t) = c + a s + b t + e s^2 + f s t + g t^2 + rest.
  struct Cell {
    double low[2], high[2], middle[2], half[2];
    VekMathVector a, b, e, f, g;
    VekMathPoint c;
    double aa, ab, bb;
    // What half the squared distance, its first and its second derivatives may differ over the cell from what the
    // expansion says: a constant, and a factor of the distance to the middle.
    double value[2], slope[2][2], bend[3][2];
    int patch[2];
    int part = -1;         // the first of its two parts; -1: whole yet
    unsigned char edges;   // sides along which the surface may have a crease
    unsigned char points;  // sides that have shrunk to one point
    bool splitsU;
  };
  struct Waiting {
    double bound;  // half the square of a distance that nothing in it falls below
    int index;     // of a cell, or -1 - index of a block
    bool operator<(const Waiting& other) const { return bound > other.bound; }  // the least comes first
  };
  // Half the squared distance over the part of a cell that lies within the limits.
  struct View {
    double from[2], to[2];   // the part, in parameters
    double low[2], high[2];  // and in units of the cell
    int edges, points;       // its sides that are ends, and those that are points
    double constant, slope[2], bend[3], distance, noise;
    double at[2];        // where the expansion is least
    double least, most;  // bounds of the value there; the first one holds for the whole part
  };
  // A cell over which the distance hardly varies.
  struct Flat {
    double low[2], high[2];
    VekPtSurPlace place;
    int group;
  };
  enum class Verdict { kSplit, kEmpty, kSingle };

  void Prepare(const VekMathPoint& point);
  int AddBlock(const int first[2], const int last[2]);
  int AddCell(const int patch[2], const double low[2], const double high[2], int edges, int points);
  bool Split(int index, int parts[2]);  // false: too small
  int AddCellOfPatch(const int patch[2]);
  bool IsCrease(int direction, int patch) const;
  bool IsPoint(const int patch[2], const double low[2], const double high[2], int direction, double border);

  double GetBound(const Block& block) const;
  bool Look(const Cell& cell, View& view) const;
  Verdict Judge(const Cell& cell, View& view) const;
  double GetAllowance() const;

  void Evaluate(const int patch[2], const double at[2], double* jet);
  bool Descend(const double low[2], const double high[2], bool staysInPatch, VekPtSurPlace& place);
  void Locate(const double at[2], int patch[2]) const;
  bool IsLeast(const VekPtSurPlace& place, const Cell& cell);
  bool FallsAway(const int patch[2], const double at[2], int direction, int sign);
  bool IsOnePlace(const VekPtSurPlace& a, const VekPtSurPlace& b);
  static bool IsFlat(const Cell& cell, const View& view, double allowance);
  void AddFlat(std::vector<Flat>& flats);

  const VekSurface& surface_;
  double resolution_, epsilon_;
  double limitLow_[2], limitHigh_[2];
  int firstPatch_[2], lastPatch_[2];  // within the limits
  double maxDistance_;

  std::vector<Block> blocks_;
  std::vector<Cell> cells_;
  double domainLow_[2], domainHigh_[2];  // what blocks and cells cover
  unsigned changes_;                     // of the surface that they are made from
  std::vector<Waiting> waiting_;         // a heap
  std::vector<VekPtSurPlace> places_;
  VekMathPoint point_;
  double pointSize_ = 0;
  int visits_ = 0;
  bool isComplete_ = true;
  long evaluations_ = 0;
};
