#pragma once

#include <vector>

#include "VekBoundTree.h"
#include "VekPlacesInSpace.h"
#include "VekSurSurCurveRef.h"

// Intersection curves by where they lie in the unknowns: a place is compared with those near by, instead of with all.
// Curves may be cut and added meanwhile, but only those be removed that were added since the last question.
class VekCurvesByPlace {
 public:
  struct Reach {  // no place outside lies on the curve, nor on a part of it
    double low[4], high[4];
    void Join(const Reach& other);
    bool Holds(const double* uvrs) const;
  };
  explicit VekCurvesByPlace(const std::vector<VekSurSurCurveRef>& curves) : curves_(curves) {}

  // The ranks of the curves whose reach passes, rising. `passes` may be false for a joint reach only when it is for all
  // in it.
  template <class Test>
  std::vector<size_t> Find(const Test& passes) {
    AddNew();
    std::vector<size_t> found;
    for (const Tree& part : trees_) part.tree.VisitWhere(passes, [&](size_t i) { found.push_back(part.first + i); });
    return found;
  }
  // The ranks of the curves that may contain a place of both surfaces (VekSurSurResultCurve::MayContain), rising.
  std::vector<size_t> FindThrough(const double* uvrs, const VekMathPoint& point);

 private:
  void AddNew();
  static Reach Measure(VekSurSurResultCurve& curve);

  const std::vector<VekSurSurCurveRef>& curves_;
  std::vector<Reach> reaches_;
  struct Tree {  // of the curves from `first` up to the next tree
    size_t first;
    VekBoundTree<Reach> tree;
  };
  std::vector<Tree> trees_;
  VekPlacesInSpace ends_;  // two of each curve
};

// Whether a place lies inside a curve. On a seam the curve may run at either end of the turn.
bool VekPassesThrough(VekSurSurResultCurve& curve, const double* x, int firstSeam = 0);
