#pragma once

#include <vector>

#include "VekBoxTree.h"
#include "VekMathBox.h"

// Boxes to which others are added all the time. Those near a point are found without testing all of them.
class VekGrowingBoxes {
 public:
  void Add(const VekMathBox& box) {
    boxes_.push_back(box);
    int first = GetSize() - 1;
    // Trees are joined when they are about equally large, so that there are few, and a box changes its tree seldom.
    while (!trees_.empty() && trees_.back().tree.GetSize() <= GetSize() - first)
      first = trees_.back().first, trees_.pop_back();
    trees_.push_back({first, VekBoxTree({boxes_.begin() + first, boxes_.end()})});
  }
  int GetSize() const { return static_cast<int>(boxes_.size()); }

  // Calls visit(i) for the boxes within a distance of the point until it returns true. Returns whether it did.
  template <class Visit>
  bool FindNear(const VekMathPoint& point, double distance, const Visit& visit) const {
    bool isFound = false;
    for (const Tree& part : trees_) {
      part.tree.VisitNear(point, 0, part.tree.GetSize() - 1, distance * distance,
                          [&](int i) { return !(isFound = visit(part.first + i)); });
      if (isFound) break;
    }
    return isFound;
  }

  // Calls visit(i) for the boxes that meet another one.
  template <class Visit>
  void VisitMeeting(const VekMathBox& box, const Visit& visit) const {
    const VekBoxTree single({box});
    for (const Tree& part : trees_)
      for (const VekBoxTree::Pair& pair : VekBoxTree::FindNear(part.tree, single, 0)) visit(part.first + pair.first);
  }

 private:
  struct Tree {  // of the boxes from `first` up to the next tree
    int first;
    VekBoxTree tree;
  };
  std::vector<VekMathBox> boxes_;
  std::vector<Tree> trees_;
};
