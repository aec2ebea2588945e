#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <memory>
#include <optional>
#include <tuple>
#include <utility>
#include <vector>

#include "VekClash2DFormerOverlaps.h"
#include "VekClash2DTouch.h"
#include "VekClash2DWitnesses.h"
#include "VekMathVector2D.h"
#include "VekNumberedValues.h"

class VekClash2DOverlay;
class VekClash2DStretches;
class VekClash2DSuspects;
class VekClashBody;
class VekClashEdge;
struct VekClash2DCrossing;

// Whether bodies that are moved apart in one area overlap anew in another one. All common areas of a pair ask the same
// object: the answer does not depend on the area, and those of a rack or a comb have the same ways out.
class VekClash2DNewOverlaps {
 public:
  // `crossings`: where the outlines meet. `overlay`: of both. Borrowed.
  VekClash2DNewOverlaps(const VekClashBody& first, const VekClashBody& second,
                        const std::vector<VekClash2DCrossing>& crossings, const VekClash2DOverlay& overlay);
  ~VekClash2DNewOverlaps();

  // Whether the move makes the bodies overlap where they did not before: nothing on the border of such an overlap lay
  // in both bodies. Former ones may grow. The first body moves.
  bool Has(const VekMathVector2D& move);
  // Whether nearly all moves that were looked at do so: then it is soon told.
  bool HasMostly() const {
    constexpr size_t kSeldom = 8;
    return kSeldom * harmless_ <= searched_;
  }
  // Whether it takes more of a line there, also where the bodies overlap already. Of curves the former tells that.
  bool HasLarger(const VekMathVector2D& move);
  // What moves up to a length may not take into the other body.
  VekClash2DStretches& GetOutside(int body, double longest);
  // Whether a stretch of an edge on the border of a body lies in the other one after the move. `isNew`: and did not
  // before.
  bool IsInside(int body, const VekClashEdge& edge, double low, double high, const VekMathVector2D& move,
                bool isNew) const;
  bool IsCornerOutside(const VekClashEdge& edge);  // whether the edge begins where the other body does not lie
  double GetLeastDepth() const;  // of places on the outline that this looks at: it also looks beside them
  // The same for a place on the border of a body. Those no deeper than `slack` do not count.
  bool IsInside(int body, const VekMathPoint2D& place, const VekMathVector2D& move, double slack) const;

  // Whether each move within a radius of this one is seen to make the bodies overlap anew.
  bool AreHarmful(const VekMathVector2D& move, double radius);
  bool AreKnownHarmful(const VekMathVector2D& move, double radius);  // by a place that told so of others
  // Whether each of them is seen to take a place where the outlines meet into one of the bodies: any overlap there
  // grows.
  bool AreEnlarging(const VekMathVector2D& move, double radius);

  // Whether each move within a radius of this one is seen to make them overlap anew, and no former overlap only grow.
  bool AreBarred(const VekMathVector2D& move, double radius, bool& isForAll);

  // Whether other areas than the one that is parted may grow by a move within a radius of this one.
  bool MayOthersGrow(const VekMathVector2D& move, double radius) const {
    return former_.MayOthersGrow(move, radius, parted_);
  }

  using Edge = VekClash2DFormerOverlaps::Part;
  // Where the common areas end on an edge of a body. Corners are none.
  struct Places {
    std::vector<Edge> all;
    std::unique_ptr<VekBoxTree> boxes;
    void Sort();
  };
  const Places& GetEnds(int body);

  // The borders of the common areas; without them there is one. `area`: the number of the one whose ways out are looked
  // for now.
  void SetAreas(const std::vector<VekClash2DOverlay::Loop>& borders) { former_.SetAreas(borders); }
  void SetParted(size_t area) { parted_ = area; }
  bool AreMany() const { return former_.GetNumberOfAreas() > 1; }
  // To tell new overlaps from those that only grow takes long between bodies of thousands of sides or free curves. All
  // areas share an amount of work that grows with their number, in steps along an outline: a search may do half of what
  // is left, and `least` at least.
  void StartWork(size_t least) {
    constexpr size_t kSteps = 500000, kOfArea = 5000;
    const size_t done = GetWork(), all = kSteps + kOfArea * former_.GetNumberOfAreas();
    mostWork_ = done + std::max(least, done < all ? (all - done) / 2 : 0);
  }
  void AddWork(size_t steps) { steps_ += steps; }
  bool IsWorkDone() const { return GetWork() > mostWork_; }
  // Ways out that were found for one of the areas: many have the same.
  const std::vector<VekClash2DWay>& GetWays() const { return ways_; }
  void AddWay(const VekClash2DWay& way) {
    const double near = GetSame();
    if (std::ranges::none_of(ways_, [&](const auto& one) { return (one.move - way.move).Norm() <= near; }))
      ways_.push_back(way);
  }

  // What is known of the moves from a square: its middle and half. `mayOthersGrow`: when former overlaps may do so.
  VekClash2DMoves& GetMoves(const std::array<double, 3>& square, bool mayOthersGrow) {
    constexpr size_t kMostKept = 100000;
    if (kept_ > kMostKept) ForgetMoves();
    const auto [found, isNew] = moves_[mayOthersGrow].try_emplace(square);
    kept_ += isNew;
    return found->second;
  }
  const VekClash2DMoves* FindMoves(const std::array<double, 3>& square, bool mayOthersGrow) const {
    const auto found = moves_[mayOthersGrow].find(square);
    return found == moves_[mayOthersGrow].end() ? nullptr : &found->second;
  }
  void Keep(size_t more) { kept_ += more; }
  void ForgetMoves() { moves_[0].clear(), moves_[1].clear(), kept_ = 0; }
  // Where the distance of two whole edges has an extremum, at least up to a length. The first area that asks finds it.
  template <class Find>
  const std::vector<std::array<double, 2>>& GetExtrema(const VekClashEdge& first, const VekClashEdge& second,
                                                       double longest, const Find& find) {
    const double most = std::exp2(2 * std::ceil(std::log2(longest) / 2));  // few lengths serve all areas
    const auto [found, isNew] = extrema_.try_emplace({&first, &second, most});
    if (isNew) found->second = find(most);
    return found->second;
  }
  // The same for the nearest place of a whole edge to one of another edge.
  template <class Find>
  double GetNearest(const VekClashEdge& from, double t, const VekClashEdge& to, const Find& find) {
    const auto [found, isNew] = nearest_.try_emplace({&from, &to, t});
    if (isNew) found->second = find();
    return found->second;
  }

 private:
  bool Search(const VekMathVector2D& move);
  double GetSame() const;  // rounding moves equal ways out by less than this, and places by less than what counts
  size_t GetWork() const { return former_.GetSteps() + steps_; }
  // Where a new overlap may begin. It does so at a corner that lay outside and reaches the other outline, or on a
  // curve, and stays between the former overlaps there.
  struct Openings {
    std::unique_ptr<VekClash2DStretches> stretches[2];
    std::unique_ptr<VekClash2DSuspects> suspects[2];
  };
  Openings& GetOpenings(double longest);
  void CollectMeetings();

  const VekClashBody* const bodies_[2];
  const std::vector<VekClash2DCrossing>& crossings_;
  VekClash2DFormerOverlaps former_;
  std::unique_ptr<VekClash2DStretches> outside_[2];  // made by the first question, and anew by one that reaches farther
  std::unique_ptr<VekClash2DSuspects> suspects_[2];  // of these
  double reach_[2] = {0, 0};                         // of these
  std::map<double, Openings> openings_;              // by the longest move that they are for
  std::vector<Edge> offenders_;  // where the last moves made them overlap anew; the last one comes first
  Places ends_[2];               // made by the first question
  std::vector<VekClash2DWay> ways_;
  size_t steps_ = 0, mostWork_ = 0, parted_ = 0, searched_ = 0, harmless_ = 0;
  VekClash2DWitnesses witnesses_;  // places that did not lie inside before
  struct Meeting {
    VekMathPoint2D place;  // on both outlines
    double angle;          // of the move that takes it deepest into the other body
  };
  std::vector<Meeting> meetings_[2];  // by the body that moves with them; in the order of their angles
  bool hasMeetings_ = false;
  struct Bar {
    int body;
    VekMathPoint2D place;
  };
  std::vector<Bar> bars_;                          // places that barred the last moves; the last one comes first
  size_t asked_ = 0, skipped_ = 0, barred_ = 0;    // questions for them
  VekClash2DWitnesses enlarged_;                   // moves that they refuted
  std::vector<std::optional<bool>> isOutside_[2];  // by the edges that begin at corners
  std::map<std::array<double, 3>, VekClash2DMoves> moves_[2];
  size_t kept_ = 0;
  std::map<std::tuple<const VekClashEdge*, const VekClashEdge*, double>, std::vector<std::array<double, 2>>> extrema_;
  std::map<std::tuple<const VekClashEdge*, const VekClashEdge*, double>, double> nearest_;
  struct Known {
    VekMathVector2D move;
    std::optional<bool> isHarmful, hasOverlaps;
    bool isNoLarger = false;  // no overlap grows
  };
  Known* Find(const VekMathVector2D& move);
  Known& Recall(const VekMathVector2D& move);
  std::vector<Known> known_;
  VekNumberedValues order_;  // of the known moves
};
