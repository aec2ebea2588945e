#pragma once

#include <array>
#include <cmath>
#include <functional>
#include <optional>
#include <unordered_map>
#include <vector>

#include "VekMathVector.h"
#include "pelmora/framework/VekSurfacePieces.h"

class VekSurLimits;
class VekSurface;
struct VekPieceForm;

// A pair of places of two surfaces, by global values.
struct VekSurSurPlaces {
  double x[4];  // u1, v1, u2, v2
  double squareDistance;
};

// The pairs of places at which two limited surfaces are nearest, or farthest apart, found by leaving out what cannot
// hold one. Pieces of both are paired and the most promising pair of pieces is treated first. The search for the single
// best pair of places ends when no pieces can hold a better one.
class VekSurSurNearest {
 public:
  // Moves a pair of places to where the distance is best near by, inside the limits. With a box, it stays in that.
  struct Box {
    double low[4], high[4];
  };
  using Descent = std::function<void(VekSurSurPlaces&, const Box*)>;

  VekSurSurNearest(const VekSurface& first, const VekSurLimits& onFirst, const VekSurface& second,
                   const VekSurLimits& onSecond, bool wantsFarthest, Descent descend);
  // Of length 1; null: all directions count.
  void CountOnlyAlong(const VekMathVector& direction) {
    only_ = direction, pieces_[0].CountOnlyAlong(direction);
    if (direction.SquareNorm() > 0) turns_[0] = turns_[1] = {};  // a height is best wherever the plane may end
  }
  // False when everything is farther apart than the given distance, which does not bound a search for the farthest.
  bool FindBest(double maxDistance, VekSurSurPlaces& best);
  // Every pair that is better than its neighbours. Where such pairs form a line or an area, some of them stand for all.
  // Places where the surfaces cross are mostly left out: FindBest gives one, which can be passed in as known. Raises an
  // error when there are countless pairs, as between endless surfaces whose distance hardly changes.
  std::vector<VekSurSurPlaces> FindAll(double maxDistance, std::vector<VekSurSurPlaces> known = {});
  // Pairs of that kind beside a known one, at least as good as the given distance, with one u or the other up to a
  // value. None when that takes more than some pairs of cells.
  std::vector<VekSurSurPlaces> FindOthers(const VekSurSurPlaces& known, double worstDistance, double lastU,
                                          long mostCells);

  // Parts of a larger surface, or of the distance, below which a surface is tiny beside it.
  static constexpr double kTiny = 0.01;

 private:
  static constexpr long kMaxVisits = 1000000;  // of pairs of cells, which become countless; those of blocks do not
  struct Pair {
    double bound;  // no place in it costs less
    int pieces[2];
    bool operator<(const Pair& other) const { return bound > other.bound; }  // the cheapest comes first
  };
  using Filter = std::function<bool(const Pair&, bool isFlat)>;  // whether a pair of cells counts
  // Returns whether all pieces were treated.
  bool FindAll(double limit, long mostCells, const Filter& counts, std::vector<VekSurSurPlaces>& found);
  // Whether the limits leave a single place of a surface.
  bool IsPlace(int s) const { return low_[2 * s] == high_[2 * s] && low_[2 * s + 1] == high_[2 * s + 1]; }
  double GetBound(const int pieces[2], double limit) const;  // exact enough below the limit
  VekPieceForm GetForm(int surface, int piece) const;
  double GetSize(int surface, int piece) const;
  long GetNumberOfPatches(int surface) const;
  // A pair of places in those pieces that promise most. It bounds the search, and stands for a search that ends early.
  VekSurSurPlaces FindFirst();
  // The place above the middle of the first piece: it shows more than the middles of both where surfaces run alongside.
  bool FindAbove(const Pair& pair, VekSurSurPlaces& places) const;
  bool TryRest(double limit) const;  // whether a pair that waits leads to a place that costs less
  void Halve(const Pair& pair, double limit, bool wantsAll);
  void Push(int first, int second, double limit);
  VekSurSurPlaces GetMiddle(const Pair& pair) const;
  // `isEnd`: which low and high ends of the pieces' parameters are borders or creases. `crossesCreases`: a crease is
  // none when the distance gets better on one of its sides, which takes more time to see.
  bool MayHoldBest(const Pair& pair, bool mayTouch, bool& isFlat, bool isEnd[2][4], bool crossesCreases = false);
  // Of length 1, and how far it turns along the crease.
  struct Way {
    VekMathVector direction;
    double reach = HUGE_VAL;
  };
  // `side`: 0 to 3 for low u, high u, low v, high v.
  const std::array<Way, 2>& GetWaysOffCrease(int s, int piece, int side);
  bool LeadsOffCrease(const Pair& pair, int s, int side);
  // Whether the distance gets better along some way out of the pointed end that a piece of surface s has, whatever
  // place of the other piece faces it.
  bool LeadsOutOfTip(const Pair& pair, int s, int k, int end) const;
  // Whether the distance gets worse along all ways out of that end, as far as the piece reaches: then the tip stands
  // for the piece. Around a tip no piece is flat, and beside a circle about it all places are as good.
  bool IsBestInTip(const Pair& pair, int s, int k, int end) const;
  // Whether no place in a block of patches can be better than its neighbours, whatever place of the other piece faces
  // it, or the other way round.
  bool HasNoExtreme(const Pair& pair);
  // The normals of a surface that turns all round meet its axis: whether best places of the pieces may lie on the same
  // side of it, or on opposite sides where the farthest are wanted.
  bool MayFace(const Pair& pair) const;
  // Moves a pair of places to the best ones in or right beside the pieces, and only when there are none to better ones
  // elsewhere: long steps would pass those that are near.
  void DescendIn(const Pair& pair, VekSurSurPlaces& places) const;
  bool MayBendDown(const Pair& pair) const;
  std::vector<VekSurSurPlaces> GetStarts(const Pair& pair, const bool isEnd[2][4]) const;
  bool HasCrossing(const Pair& pair) const;
  void FindTips();
  void FindTurns(const VekSurLimits& onFirst, const VekSurLimits& onSecond);
  double GetCost(const VekSurSurPlaces& places) const;  // the distance; its opposite where the farthest is wanted

  // A piece of the first surface whose points are all about as far from the second one.
  struct Stretch {
    VekSurSurPlaces places;  // the middle and its foot
    VekMathPoint on[2];
    double size, cost, spread;  // by how much the cost varies over the piece
  };
  bool FindFoot(const VekMathPoint& point, double uv[2], VekMathPoint& foot) const;
  const Stretch* FindStretch(const Pair& pair, double tolerance, double limit = HUGE_VAL);
  bool IsNextTo(const Stretch& a, const Stretch& b) const;
  void AddStretches(std::vector<VekSurSurPlaces>& found);

  const VekSurface* surfaces_[2];
  struct Turn {
    VekMathPoint origin;
    VekMathVector up;
    int around;  // the parameter
  };
  std::optional<Turn> turns_[2];  // of surfaces that turn all round and are far larger than the other one
  double low_[4], high_[4], size_;
  double wholes_[2];   // how large the surfaces are
  bool goesOn_[4][2];  // beyond the low and the high end
  struct Tip {
    VekMathPoint place;
    std::vector<VekMathVector> ways;  // out of it, of length 1
    double bend = 0;                  // of these ways, at most
  };
  Tip tips_[4][2];                                                 // of ends that are a point
  std::unordered_map<int, std::array<Way, 2>> waysOffCreases_[2];  // by the piece and its side
  bool isClosed_[4];                                               // both borders are one line, perhaps a sharp one
  double resolution_, epsilon_;
  VekSurfacePieces pieces_[2];
  const double sign_;
  VekMathVector only_;
  Descent descend_;
  std::vector<Pair> waiting_;  // a heap
  std::vector<Stretch> stretches_;
  std::unordered_map<int, std::vector<size_t>> stretchesOf_;  // by the piece
};
