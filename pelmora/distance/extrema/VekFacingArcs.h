#pragma once

#include <vector>

#include "VekBoundTree.h"
#include "VekDistanceExtremaEquation.h"
#include "VekStationaryPairs.h"

class VekCrvArcRecord;
class VekCrvArcSplitter;

// Finds the arcs of two curves between which a segment may be square to both, so that the distance may be stationary.
// The cost depends on the number of arcs and of results, not on the number of pairs.
class VekFacingArcs {
 public:
  struct Pair {
    int second;
    VekStationaryRange range;
  };

  // The equation and the arcs are borrowed.
  VekFacingArcs(const VekDistanceExtremaEquation& equation, const VekCrvArcSplitter& first,
                const VekCrvArcSplitter& second);
  // The arcs of the second curve for one of the first, in their order.
  std::vector<Pair> FindPairs(int first) const;

 private:
  // A piece of an arc that turns little.
  struct Piece {
    int arc;
    double low, high;
    VekStretchBound own, bound;  // the second one with the beginning of what follows a corner
  };
  struct Curve {
    std::vector<Piece> pieces;
    std::vector<size_t> starts;  // the first piece of each arc, and the end of the last one
  };
  static Piece MakePiece(const VekDistanceExtremaEquation& equation, int curve, int arc, const VekCrvArcRecord& record,
                         double low, double high);
  static Curve Cut(const VekDistanceExtremaEquation& equation, int curve, const VekCrvArcSplitter& arcs, int others);
  static VekBoundTree<VekStretchBound> MakeTree(const Curve& curve);
  bool MayBeParallel(int first, int second) const;

  const VekCrvArcSplitter* arcs_[2];
  Curve curves_[2];
  VekBoundTree<VekStretchBound> second_;
};
