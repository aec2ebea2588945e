#pragma once

#include <memory>
#include <vector>

#include "VekConfusionStretch.h"
#include "VekGrowingBoxes.h"

// The shared stretches of two curves in the order in which they were found. Those at a place are found without asking
// all of them.
class VekKnownStretches {
 public:
  using List = std::vector<std::unique_ptr<VekConfusionStretch>>;

  bool IsEmpty() const { return all_.empty(); }
  size_t size() const { return all_.size(); }
  VekConfusionStretch& operator[](size_t i) const { return *all_[i]; }
  List::const_iterator begin() const { return all_.begin(); }
  List::const_iterator end() const { return all_.end(); }

  void Clear();
  void Add(std::unique_ptr<VekConfusionStretch> stretch);
  void Remove(const VekConfusionStretch& stretch);
  template <class Test>
  void RemoveIf(const Test& test);

  // Calls visit(stretch) for those whose reach holds a pair of values. Copies of a curve share many stretches at one
  // place, but few at one place of both curves.
  template <class Visit>
  void VisitAt(double onFirst, double onSecond, const Visit& visit) const {
    reaches_.FindNear(VekMathPoint(onFirst, onSecond, 0), 0, [&](int i) { return Call(visit, i); });
  }
  // The same for those whose reach meets a box.
  template <class Visit>
  void VisitIn(const VekMathBox& box, const Visit& visit) const {
    reaches_.VisitMeeting(box, [&](int i) { Call(visit, i); });
  }

 private:
  template <class Visit>
  bool Call(const Visit& visit, int number) const {
    if (const VekConfusionStretch* stretch = byNumber_[static_cast<size_t>(number)]) visit(*stretch);
    return false;
  }

  List all_;
  std::vector<const VekConfusionStretch*> byNumber_;  // in the order of their arrival; null where one was removed
  VekGrowingBoxes reaches_;                           // by number
};

template <class Test>
void VekKnownStretches::RemoveIf(const Test& test) {
  std::erase_if(all_, [&](const auto& stretch) {
    const bool isRemoved = test(*stretch);
    if (isRemoved) byNumber_[stretch->number] = nullptr;
    return isRemoved;
  });
}
