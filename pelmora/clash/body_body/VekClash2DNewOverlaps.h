#pragma once

#include <memory>
#include <vector>

#include "VekBoundTree.h"
#include "VekMathVector2D.h"
#include "VekNumberedValues.h"

class VekClashBody;
class VekClashEdge;

// Whether bodies that are moved apart in one area overlap anew in another one. All common areas of a pair ask the same
// object: the answer does not depend on the area, and those of a rack or a comb have the same ways out.
class VekClash2DNewOverlaps {
 public:
  VekClash2DNewOverlaps(const VekClashBody& first, const VekClashBody& second);
  ~VekClash2DNewOverlaps();

  // Whether the move takes any edge of a body into the other one where it did not lie before. The first body moves.
  bool Has(const VekMathVector2D& move);
  // Whether each move within a radius of this one is seen at once to do so.
  bool HaveAll(const VekMathVector2D& move, double radius) const;
  // Whether a stretch of an edge on the border of a body lies in the other one after the move. `isNew`: and did not
  // before.
  bool IsInside(int body, const VekClashEdge& edge, double low, double high, const VekMathVector2D& move,
                bool isNew) const;
  // The same for a place on the border of a body. Those no deeper than `slack` do not count.
  bool IsInside(int body, const VekMathPoint2D& place, const VekMathVector2D& move, double slack) const;

 private:
  struct Distance {  // of an edge from the outline of the other body, at least
    double least;
    void Join(const Distance& other) { least = other.least < least ? other.least : least; }
  };
  struct Edges {  // of a body, that come within a reach of the other one; perhaps others, too
    double reach;
    std::vector<int> numbers;
    VekBoundTree<Distance> distances;
  };
  void FindEdges(int body, double reach);
  bool Search(const VekMathVector2D& move);
  static size_t GetWay(const VekMathVector2D& move);  // its direction

  const VekClashBody* const bodies_[2];
  std::unique_ptr<Edges> near_[2];  // made by the first question, and anew by one that reaches farther
  // The edges that moves in as many directions have taken inside last: the next ones mostly do so again.
  static constexpr int kWays = 64;
  struct Speaker {
    int body = 0, edge = 0;
  };
  Speaker speakers_[kWays];
  struct Known {
    VekMathVector2D move;
    bool hasOverlaps;
  };
  std::vector<Known> known_;
  VekNumberedValues order_;  // of the known moves, by their first coordinate
};
