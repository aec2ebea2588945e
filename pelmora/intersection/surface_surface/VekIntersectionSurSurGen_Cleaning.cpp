// Drops what the lists hold twice, and numbers the ends of what is left.

#include <algorithm>

#include "VekSurSurState.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"

int VekIntersectionSurSurGen::CleanSolutions() {
  const VekSurSurPair& pair = RequirePair();
  // A curve that was marched twice, or runs inside a longer one.
  for (size_t i = 0; i < state_->curves.size(); ++i)
    for (size_t j = 0; j < state_->curves.size() && !state_->curves[i]->_RemovalMark; ++j) {
      VekSurSurResultCurve &a = *state_->curves[i].Get(), &b = *state_->curves[j].Get();
      if (i == j || b._RemovalMark) continue;
      double start[4], middle[4], end[4];
      a.GetExtremities(start, end), a.GetMiddlePoint(middle);
      if (b.IsContaining(middle) == 2 && b.IsContaining(start) && b.IsContaining(end)) a._RemovalMark = 1;
    }
  RemoveRedundantCurves();
  // What remains of the starts are points where the surfaces meet in nothing more.
  for (size_t i = 0; i < state_->points.size(); ++i) {
    VekSurSurResultPoint& point = *state_->points[i];
    if (point.HasAnyStatus()) continue;
    double x[4];
    point.GetUVRS(x);
    const bool isDouble = std::any_of(
        state_->points.begin(), state_->points.begin() + static_cast<long>(i),
        [&](const auto& other) { return !other->HasAnyStatus() && pair.IsSamePoint(other->GetUVRSPtr(), x); });
    // In space at the ends: at a seam a place has other parameters than the curve that begins there.
    const VekMathPoint place = pair.EvalPoint(x);
    const bool isOnCurve = std::any_of(state_->curves.begin(), state_->curves.end(), [&](VekSurSurCurveRef& curve) {
      VekMathPoint start, end;
      curve->GetExtremityPoints3D(start, end);
      return std::min(place.DistanceTo(start), place.DistanceTo(end)) <= pair.resolution || curve->IsContaining(x);
    });
    if (isDouble || isOnCurve) point.SetStatus(VekSurSurResultPoint::Rejected);
  }
  std::erase_if(state_->points, [](const auto& point) { return point->HasAnyStatus(); });
  return 1;
}

void VekIntersectionSurSurGen::FindMissedBorders() {}

void VekIntersectionSurSurGen::ComputeIndexes() {
  struct End {
    double x[4];
    int index;
  };
  const VekSurSurPair& pair = RequirePair();
  std::vector<End> ends;
  state_->numberOfIndexes = 0;
  const auto number = [&](const double* x) {
    const auto known =
        std::find_if(ends.begin(), ends.end(), [&](const End& end) { return pair.IsSamePoint(end.x, x); });
    if (known != ends.end()) return known->index;
    ends.push_back({{x[0], x[1], x[2], x[3]}, state_->numberOfIndexes});
    return state_->numberOfIndexes++;
  };
  for (VekSurSurCurveRef& curve : state_->curves) {
    double start[4], end[4];
    curve->GetExtremities(start, end);
    const int first = number(start);
    curve->SetIndexes(first, number(end));
  }
}
