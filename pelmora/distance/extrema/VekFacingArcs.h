#pragma once

#include <vector>

#include "VekBoundTree.h"
#include "VekDistanceExtremaEquation.h"
#include "VekStationaryPairs.h"

class VekCrvArcRecord;
class VekCrvArcSplitter;

// Finds the arcs of two curves between which a segment may be square to both, so that the distance may be stationary.
//
// The cost depends on the number of arcs and of results, not on the number of pairs. Arcs are cut into pieces that turn
// by less than a right angle. An arc of many turns is searched only where some of its pieces face the other arc.
class VekFacingArcs {
 public:
  // Where to look for one pair of arcs. `isWhole`: on all of both.
  struct Pair {
    int arcs[2];
    VekStationaryRange range;
    bool isWhole;
  };

  // The equation and the arcs are borrowed.
  VekFacingArcs(const VekDistanceExtremaEquation& equation, const VekCrvArcSplitter& first,
                const VekCrvArcSplitter& second);
  // The pairs of one arc of the first curve, in the order of the second one.
  std::vector<Pair> FindPairs(int arc) const;

 private:
  struct Piece {
    int arc;
    double low, high;
    VekStretchBound own, bound;  // the second one with the beginning of what follows a corner
  };
  struct Curve {
    std::vector<Piece> pieces;
    std::vector<int> starts;   // the first piece of each arc, and the end of the last one
    std::vector<char> isLong;  // for each arc: whether it has many turns
  };
  struct Cell {
    int piece[2];
  };
  static Piece MakePiece(const VekDistanceExtremaEquation& equation, int curve, int arc, const VekCrvArcRecord& record,
                         double low, double high);
  static std::vector<Piece> Cut(const VekDistanceExtremaEquation& equation, int curve, int arc,
                                const VekCrvArcRecord& record, double cosine);
  static Curve Cut(const VekDistanceExtremaEquation& equation, int curve, const VekCrvArcSplitter& arcs, int others);
  static VekBoundTree<VekStretchBound> MakeTree(const Curve& curve);
  void AddPairs(int arc1, int arc2, std::vector<Cell> cells, std::vector<Pair>& pairs) const;
  Pair MakePair(int arc1, int arc2, const Cell& low, const Cell& high) const;

  const VekCrvArcSplitter* arcs_[2];
  Curve curves_[2];
  VekBoundTree<VekStretchBound> second_;
};
