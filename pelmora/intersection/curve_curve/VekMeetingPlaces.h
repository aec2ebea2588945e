#pragma once

#include "VekNumberedValues.h"
#include "VekPlacesInSpace.h"

// The places where two curves meet, numbered as they come: by where they lie, and by their values on each curve.
class VekMeetingPlaces {
 public:
  static constexpr double kFar = 5;  // tolerances, also across a closing point: surely another place

  void Add(const VekMathPoint& at, const double w[2]) {
    for (const int side : {0, 1}) on_[side].Add(w[side], inSpace_.GetSize());
    inSpace_.Add(at);
  }
  size_t GetSize() const { return inSpace_.GetSize(); }

  // Returns whether isSame(i) holds for one of the places within a distance. A curve may pass a place thousands of
  // times. But where it stays at a place from one value to another, it does so at all points between them, too: a place
  // that differs from its neighbours on one of the curves, as isSameOn(side, i) tells, differs from all.
  template <class IsSame, class IsSameOn>
  bool Hold(const VekMathPoint& at, const double w[2], double distance, const IsSame& isSame,
            const IsSameOn& isSameOn) const {
    bool isFound = false;
    const auto isLikeNext = [&](int side) {
      return on_[side].IsNextTo(w[side], [&](size_t i) {
        isFound = isFound || isSame(i);
        return isFound || isSameOn(side, i);
      });
    };
    if (isLikeNext(0) && isLikeNext(1) && !isFound)
      inSpace_.VisitNear(at, distance, [&](size_t i) { isFound = isFound || isSame(i); });
    return isFound;
  }

 private:
  VekPlacesInSpace inSpace_;
  VekNumberedValues on_[2];
};
