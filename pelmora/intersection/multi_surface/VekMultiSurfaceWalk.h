#pragma once

#include <array>
#include <memory>
#include <vector>

#include "VekMathPoint.h"
#include "VekMathVector.h"
#include "VekOzmOperator.h"
#include "VekUnicodeString.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCurve;
class VekIntersectionSurSurWithInits;
class VekMultiSurface;
class VekSurface;

// A place that two grids of surfaces share: a cell of each, and (u1, v1, u2, v2) on the surfaces of these cells.
struct VekCellPairPlace {
  int cell[2][2];
  double x[4];
  bool IsInCellsOf(const VekCellPairPlace& other) const;
};

// Follows the intersection of two grids from cell to cell. A step intersects one cell of each from where the last step
// has ended; it costs what these two cost, however many cells there are. No curve is made before it is needed, so that
// a walk that leads nowhere leaves nothing behind.
class VekMultiSurfaceWalk {
 public:
  // A backward walk begins where its curves shall end.
  VekMultiSurfaceWalk(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekMultiSurface* const grids[2],
                      bool isBackward);
  ~VekMultiSurfaceWalk();

  // Leaves a place on the side of `towards` and goes on until one of the ends, which stand for one point, or until
  // there is no way on but round again. True when it arrives.
  bool Follow(const VekCellPairPlace& from, const VekMathVector& towards, const std::vector<VekCellPairPlace>& ends);

  bool IsEmpty() const { return pieces_.empty(); }
  // The curves of the last walk, once for each walk. They belong to the factory. Empty when one of them cannot be made.
  std::vector<VekCurve*> CreateCurves();
  // Across which borders the walk would have gone on: -1, 0 or 1 for each parameter. All 0 when it has arrived.
  const std::array<short, 4>& GetBlockedDirections() const { return blocked_; }

 private:
  using Intersection = VekIntersectionSurSurWithInits;
  struct Piece {
    std::shared_ptr<Intersection> intersection;
    int curve;  // its rank there
  };
  struct State {
    VekCellPairPlace place;
    VekMathVector direction;  // in space
  };
  enum Outcome { Stuck, GoesOn, Arrived, CameRound };

  // Where a step may end, by the numbers of these places in its intersection; -1: not in its cells.
  struct Goals {
    int last = -1, first = -1;  // of the walk
    bool isLoop = false;        // the walk ends where this step begins
  };

  VekSurface* GetCell(const VekCellPairPlace& place, int side, double low[2], double high[2]) const;
  VekMathPoint EvalPoint(const VekCellPairPlace& place) const;
  Outcome Step(State& state, const std::vector<VekCellPairPlace>& ends,
               double ahead);  // begins so far beyond the place
  bool Settle(Intersection& op, const double* given, double* x, double largestMove) const;
  double FindTangent(Intersection& op, const double* x, const VekMathVector& direction, double* tangent) const;
  bool FindStart(Intersection& op, const State& state, double ahead, double* start, double* tangent) const;
  Outcome TakeCurves(const std::shared_ptr<Intersection>& op, const Goals& goals, State& state);
  std::vector<State> CrossBorders(const State& state, double reach, short directions[4]) const;
  bool Enter(VekCellPairPlace& place, const VekCellPairPlace& from, int side, const short directions[2]) const;

  VekGeoFactory* const factory_;
  const VekConfigurationRef configuration_;
  VekMultiSurface* const grids_[2];
  const double resolution_;
  const bool isBackward_;
  bool isClosed_[2][2];
  VekUnicodeString stepName_;  // for records of the intersections: way, step, cells, attempt
  std::vector<Piece> pieces_;
  State first_;  // where the walk begins
  std::array<short, 4> blocked_ = {};
};
