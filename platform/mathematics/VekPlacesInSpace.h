#pragma once

#include "VekMathPoint.h"
#include "VekNumberedValues.h"

// Points by their height above a plane aslant. Only few of them are about as high as another place, so that those near
// it are found without asking all.
class VekPlacesInSpace {
 public:
  void Add(const VekMathPoint& place) { heights_.Add(GetHeight(place), count_++); }
  size_t GetSize() const { return count_; }

  // Calls visit(i) for all places within a distance, and some others, in any order.
  template <class Visit>
  void VisitNear(const VekMathPoint& place, double distance, const Visit& visit) const {
    constexpr double kForRounding = 1.1;
    heights_.VisitNear(GetHeight(place), kForRounding * distance, visit);
  }

  static double GetHeight(const VekMathPoint& p) { return 0.48 * p[0] + 0.6 * p[1] + 0.64 * p[2]; }

 private:
  VekNumberedValues heights_;
  size_t count_ = 0;
};
