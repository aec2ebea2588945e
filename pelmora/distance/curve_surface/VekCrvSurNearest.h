#pragma once

#include <functional>
#include <optional>
#include <unordered_map>
#include <utility>
#include <vector>

#include "pelmora/framework/VekCurvePieces.h"
#include "pelmora/framework/VekPieceExtent.h"
#include "pelmora/framework/VekSurfacePieces.h"

class VekCrvLimits;
class VekCurve;
class VekMathVector;
class VekSurLimits;
class VekSurface;

// A pair of places of a curve and a surface, by global values.
struct VekCrvSurPair {
  double wuv[3];
  double squareDistance;
};

// The pairs of places at which a limited curve and a limited surface are nearest, found by leaving out what cannot hold
// one. Pieces of both are paired and the nearest pair of pieces is treated first. The search for the single nearest
// pair of places ends when no pieces can be nearer.
class VekCrvSurNearest {
 public:
  // Moves a pair to where the distance is least near by: inside the limits, or inside given ranges of w, u and v.
  using Descent = std::function<void(VekCrvSurPair&, const double (*ranges)[2])>;

  // Kinks of the curve by global values, increasing.
  VekCrvSurNearest(const VekCurve& curve, const VekCrvLimits& limits, const VekSurface& surface,
                   const VekSurLimits& area, std::vector<double> kinks, Descent descend);
  // False when nothing is nearer than the given distance.
  bool FindNearest(double maxDistance, VekCrvSurPair& nearest);
  // Moves `farthest` to a pair of places that are farther apart, if there is one. The descent must climb.
  void FindFarthest(VekCrvSurPair& farthest);
  // Every pair that is nearer than its neighbours, as long as no other place of the surface is much nearer to that of
  // the curve. Where such pairs form a line or an area, some of them stand for all.
  std::vector<VekCrvSurPair> FindAll(double maxDistance);
  bool IsComplete() const { return isComplete_; }  // otherwise there may be more than FindAll has found
  // Tells pairs of that kind beside a known one, up to a value of the curve, roughly in its order. Each answer is the
  // value up to which others are still wanted. False when that takes more than some pairs of cells.
  using Tell = std::function<double(const VekCrvSurPair&)>;
  bool FindOthers(const VekCrvSurPair& known, double maxDistance, double lastOnCurve, long mostCells, const Tell& tell);
  // Where a curve crosses the surface at a known place: the first place up to a value of the curve where it does, or
  // the known one. Nothing when that is not clear at once, as where it touches, or follows the surface.
  std::optional<VekCrvSurPair> FindFirstCrossing(const VekCrvSurPair& known, double lastOnCurve);
  VekCurvePieces& GetPiecesOfCurve() { return curvePieces_; }
  void SetKinks(std::vector<double> kinks) { kinks_ = std::move(kinks); }

 private:
  struct Pair {
    double bound;  // no place in it is nearer; or farther, then it is negative
    int curve, surface;
    double rank;  // the least comes first: mostly the nearest
    bool operator<(const Pair& other) const { return rank > other.rank; }
  };
  struct Flat {  // which pieces of a pair bend little for their size
    bool curve, surface;
    bool IsAll() const { return curve && surface; }
  };
  VekPieceExtent GetExtentOfSurface(int index, const VekMathVector& direction) const;
  double GetBound(int curve, int surface, double reach) const;    // exact enough below the reach
  double GetGreatestDistance(int curve, int surface) const;       // no two places in them are farther apart
  double GetExactGreatestDistance(int curve, int surface) const;  // the same, and hardly more where they are small
  // Of a piece of the curve: none of its places is farther from the surface, nor is any of the whole.
  double& RequireMost(int curve, int whole);
  bool IsCountless(long visits);            // of pairs of cells
  long CountStraightPieces();               // of the curve
  double GetStartOnCurve(int curve) const;  // of a piece
  bool IsOutside(int surface) const;
  bool IsInside(const Pair& pair, const VekCrvSurPair& places) const;
  void Halve(const Pair& pair, double reach, const Flat& flat = {});
  void Push(int curve, int surface, double reach);
  Pair TakeFirst();  // the most promising of those that wait
  VekCrvSurPair GetMiddle(const Pair& pair) const;
  // A pair of places in those pieces that promise most. It bounds the search, and stands for a search that ends early.
  VekCrvSurPair FindFirst();
  bool IsAtKink(int arc, double local) const;
  enum class Crossing { kNone, kOneAtMost, kUnclear };
  Crossing Judge(const Pair& pair, VekCrvSurPair& near, double& sine) const;
  // Moves a pair to where the curve crosses the surface. False when the steps lead far away.
  bool FollowToCrossing(const Pair& pair, VekCrvSurPair& places) const;
  // `ends` gives towards which end of the surface's parameters the distance falls all over the pieces: -1 low, 1 high.
  bool MayHoldMinimum(const Pair& pair, Flat& flat, int ends[2]) const;
  // Adds those of small pieces, found from their middle and their borders.
  void AddMinima(VekCrvSurPair middle, const Pair& pair, const int ends[2], std::vector<VekCrvSurPair>& found) const;

  const VekCurve& curve_;
  const VekSurface& surface_;
  double low_[2], high_[2], onCurve_[2], size_;
  double resolution_, epsilon_;
  bool goesOn_[2][2], isClosed_;  // smoothly beyond the ends of u and v, and over the closing point of the curve
  VekCurvePieces curvePieces_;
  mutable VekSurfacePieces surfacePieces_;
  std::vector<double> kinks_;
  Descent descend_;
  std::vector<Pair> waiting_;  // a heap
  bool wantsAll_ = false, isForFarthest_ = false, isComplete_ = true;
  long pieces_ = 0;                       // of both, by which long searches are judged; 0: not counted yet
  std::optional<double> lastOnCurve_;     // what begins behind it is left out, and the pieces come in the curve's order
  std::unordered_map<int, double> most_;  // by pieces of the curve; only when all are wanted
};
