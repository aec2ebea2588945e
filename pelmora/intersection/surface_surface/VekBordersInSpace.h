#pragma once

#include <memory>
#include <vector>

#include "VekBoxTree.h"
#include "VekSurSurPair.h"

class VekSurSurResultCurve;

// Borders of regions, or other curves, by where they lie in space: a place is compared with those near by first, and
// mostly with no more.
class VekBordersInSpace {
 public:
  VekBordersInSpace(const VekSurSurPair& pair, const std::vector<VekSurSurResultCurve*>& borders);

  // Whether a place lies beside one of them, and the surfaces touch all the way to it.
  bool AreBeside(const double* x) const;
  // Calls visit(away, foot, rank) with how far a place is from a border, and the nearest place there
  // (VekSurSurPair::FindFoot). Borders farther away than `reach` are left out; it is read again after each call.
  // `visit` returns false to end the walk.
  template <class Visit>
  void VisitNear(const double* x, const double& reach, const Visit& visit) const {
    double squareReach = reach * reach;
    boxes_.VisitNear(pair_.EvalPoint(0, x), 0, boxes_.GetSize() - 1, squareReach, [&](int i) {
      double foot[4];
      const size_t rank = static_cast<size_t>(i);
      const double away = FindFoot(rank, x, foot);
      const bool goesOn = visit(away, foot, rank);
      squareReach = reach * reach;
      return goesOn;
    });
  }

 private:
  double FindFoot(size_t border, const double* x, double* foot) const;

  const VekSurSurPair& pair_;
  const std::vector<const VekMathSetOfPointsND*> tracks_;
  const VekBoxTree boxes_;
  // The boxes of the chords, for tracks of many points. Made when needed.
  mutable std::vector<std::unique_ptr<const VekBoxTree>> chords_;
};
