#pragma once

#include <array>
#include <map>
#include <memory>
#include <vector>

#include "VekClash2DTouch.h"
#include "VekMathVector2D.h"
#include "VekNumberedValues.h"

class VekClash2DStretches;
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
  // Whether it takes any place of an outline there, also where bodies overlap already.
  bool HasLarger(const VekMathVector2D& move);
  // What moves up to a length may not take into the other body.
  const VekClash2DStretches& GetOutside(int body, double longest);
  // Whether a stretch of an edge on the border of a body lies in the other one after the move. `isNew`: and did not
  // before.
  bool IsInside(int body, const VekClashEdge& edge, double low, double high, const VekMathVector2D& move,
                bool isNew) const;
  double GetLeastDepth() const;  // of places on the outline that this looks at: it also looks beside them
  // The same for a place on the border of a body. Those no deeper than `slack` do not count.
  bool IsInside(int body, const VekMathPoint2D& place, const VekMathVector2D& move, double slack) const;

  // What touches after the moves from a square: its middle and half. `collect(touches)` is asked when it isn't known.
  template <class Collect>
  const VekClash2DTouches& GetTouches(const std::array<double, 3>& square, const Collect& collect) {
    constexpr size_t kMostKept = 100000;
    if (const auto found = touches_.find(square); found != touches_.end()) return found->second;
    if (keptTouches_ > kMostKept) touches_.clear(), keptTouches_ = 0;
    VekClash2DTouches& here = touches_[square];
    collect(here);
    keptTouches_ += 1 + here.touches.size();
    return here;
  }

 private:
  bool Search(const VekMathVector2D& move);

  const VekClashBody* const bodies_[2];
  std::unique_ptr<VekClash2DStretches> outside_[2];  // made by the first question, and anew by one that reaches farther
  double reach_[2] = {0, 0};                         // of these
  std::map<std::array<double, 3>, VekClash2DTouches> touches_;
  size_t keptTouches_ = 0;
  struct Known {
    VekMathVector2D move;
    bool hasOverlaps;
  };
  std::vector<Known> known_;
  VekNumberedValues order_;  // of the known moves, by their first coordinate
};
