#pragma once

#include <array>
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "VekBoxTree.h"
#include "VekClash2DFormerOverlaps.h"
#include "VekClash2DTouch.h"
#include "VekMathVector2D.h"
#include "VekNumberedValues.h"

class VekClash2DOverlay;
class VekClash2DStretches;
class VekClash2DSuspects;
class VekClashBody;
class VekClashEdge;

// Whether bodies that are moved apart in one area overlap anew in another one. All common areas of a pair ask the same
// object: the answer does not depend on the area, and those of a rack or a comb have the same ways out.
class VekClash2DNewOverlaps {
 public:
  using Edge = VekClash2DFormerOverlaps::Part;

  // `overlay`: of both bodies. Borrowed.
  VekClash2DNewOverlaps(const VekClashBody& first, const VekClashBody& second, const VekClash2DOverlay& overlay);
  ~VekClash2DNewOverlaps();

  // Whether a move of the first body makes the bodies overlap where they did not before: nothing on the border of such
  // an overlap lay in both bodies. Former ones may grow.
  bool Has(const VekMathVector2D& move);
  // Whether a stretch of an edge on the border of a body lies in the other one after the move. `isNew`: and did not
  // before.
  bool IsInside(int body, const VekClashEdge& edge, double low, double high, const VekMathVector2D& move,
                bool isNew) const;
  double GetLeastDepth() const;  // of places on the outline that this looks at: it also looks beside them

  // Where the common areas end on an edge of a body. Corners are none.
  struct Places {
    std::vector<Edge> all;
    std::unique_ptr<VekBoxTree> boxes;
    void Sort();
  };
  const Places& GetEnds(int body);

  // How many areas the bodies have in common; one unless it was told.
  void SetNumberOfAreas(size_t areas) { areas_ = areas; }
  bool AreMany() const { return areas_ > 1; }

  // Between hundreds of irregular teeth nearly all moves make the bodies overlap anew, and to look at all of them takes
  // minutes. All areas share a number of moves that grows with theirs: a search may look at half of what is left.
  void StartWork();
  void AddWork(size_t moves) { looks_ += moves; }
  bool IsWorkDone() const { return looks_ > mostLooks_; }

  // Of all moves from a square: its middle and half.
  VekClash2DSeeds& GetSeeds(const std::array<double, 3>& square) { return seeds_[square]; }
  void ForgetSeeds() {  // when there are many
    constexpr size_t kMany = 20000;
    if (seeds_.size() > kMany) seeds_.clear();
  }

  // Ways out of some areas, the shortest first: many have the same.
  const std::vector<VekClash2DWay>& GetWays() const { return ways_; }
  void AddWay(const VekClash2DWay& way);
  std::optional<bool> canPart;  // whether any move leaves nothing in common, once that was asked

 private:
  bool Search(const VekMathVector2D& move);
  // What moves up to a length may take into the other body.
  VekClash2DStretches& GetOutside(int body, double longest);
  bool IsCornerOutside(const VekClashEdge& edge);  // whether the edge begins where the other body does not lie
  // Where a new overlap may begin. It does so at a corner that lay outside and reaches the other outline, or on a
  // curve, and stays between the former overlaps there.
  struct Openings {
    std::unique_ptr<VekClash2DStretches> stretches[2];
    std::unique_ptr<VekClash2DSuspects> suspects[2];
  };
  Openings& GetOpenings(double longest);

  const VekClashBody* const bodies_[2];
  VekClash2DFormerOverlaps former_;
  size_t areas_ = 1;
  std::unique_ptr<VekClash2DStretches> outside_[2];  // made by the first question, and anew by one that reaches farther
  std::unique_ptr<VekClash2DSuspects> suspects_[2];  // of these
  double reach_[2] = {0, 0};                         // of these
  std::map<double, Openings> openings_;              // by the longest move that they are for
  std::vector<Edge> offenders_;  // where the last moves made them overlap anew; the last one comes first
  Places ends_[2];               // made by the first question
  std::vector<std::optional<bool>> isOutside_[2];  // by the edges that begin at corners
  struct Known {
    VekMathVector2D move;
    bool hasOverlaps;
  };
  std::vector<Known> known_;
  VekNumberedValues order_;  // of the known moves
  size_t looks_ = 0, mostLooks_ = 0;
  std::map<std::array<double, 3>, VekClash2DSeeds> seeds_;
  std::vector<VekClash2DWay> ways_;
};
