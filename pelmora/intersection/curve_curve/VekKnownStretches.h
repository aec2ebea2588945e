#pragma once

#include <cmath>
#include <map>
#include <memory>
#include <vector>

#include "VekConfusionStretch.h"
#include "VekNumberedValues.h"
#include "VekPlacesInSpace.h"

// The shared stretches of two curves in the order in which they were found. Those at a place are found without asking
// all of them.
class VekKnownStretches {
 public:
  using List = std::vector<std::unique_ptr<VekConfusionStretch>>;

  bool IsEmpty() const { return all_.empty(); }
  size_t GetSize() const { return all_.size(); }
  VekConfusionStretch& operator[](size_t i) const { return *all_[i]; }
  List::const_iterator begin() const { return all_.begin(); }
  List::const_iterator end() const { return all_.end(); }

  void Clear();
  void Add(std::unique_ptr<VekConfusionStretch> stretch);
  void Remove(const VekConfusionStretch& stretch);
  template <class Test>
  void RemoveIf(const Test& test);

  // Calls visit(stretch) for all stretches that hold a value of the first curve or end near a place, and some others.
  // Each of them may be visited several times.
  template <class Visit>
  void VisitAt(double onFirst, const VekMathPoint& place, double distance, const Visit& visit) const {
    VisitMiddles(onFirst, distance, true, visit);
    VisitEnds(place, distance, visit);
  }
  // The same for all that lie in a stretch by their values on the first curve, or end near one of its ends.
  template <class Visit>
  void VisitInside(const VekConfusionStretch& outer, double distance, const Visit& visit) const {
    VisitMiddles(GetMiddle(outer), GetLength(outer) / 2 + distance, false, visit);
    for (const VekMathPoint& place : outer.places) VisitEnds(place, distance, visit);
  }

 private:
  static double GetMiddle(const VekConfusionStretch& a) { return (a.ends[0][0] + a.ends[1][0]) / 2; }
  static double GetLength(const VekConfusionStretch& a) { return std::fabs(a.ends[1][0] - a.ends[0][0]); }

  template <class Visit>
  void VisitMiddles(double value, double distance, bool addsHalf, const Visit& visit) const {
    for (const auto& [exponent, middles] : middles_)
      middles.VisitNear(value, distance + (addsHalf ? std::ldexp(1., exponent) : 0), [&](size_t i) { Call(visit, i); });
  }
  template <class Visit>
  void VisitEnds(const VekMathPoint& place, double distance, const Visit& visit) const {
    ends_.VisitNear(place, distance, [&](size_t i) { Call(visit, i / 2); });
  }
  template <class Visit>
  void Call(const Visit& visit, size_t number) const {
    if (const VekConfusionStretch* stretch = byNumber_[number]) visit(*stretch);
  }

  List all_;
  std::vector<const VekConfusionStretch*> byNumber_;  // in the order of their arrival; null where one was removed
  std::map<int, VekNumberedValues> middles_;          // by the exponent of half their length, rounded up
  VekPlacesInSpace ends_;                             // two for each number
};

template <class Test>
void VekKnownStretches::RemoveIf(const Test& test) {
  std::erase_if(all_, [&](const auto& stretch) {
    const bool isRemoved = test(*stretch);
    if (isRemoved) byNumber_[stretch->number] = nullptr;
    return isRemoved;
  });
}
