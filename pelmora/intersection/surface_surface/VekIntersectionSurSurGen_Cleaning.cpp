// Drops what the lists hold twice, and numbers the ends of what is left.

#include <algorithm>

#include "VekSurSurState.h"
#include "VekSurface.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"

int VekIntersectionSurSurGen::CleanSolutions() {
  CleanCurveSolutions();
  CleanPointSolutions();
  return 1;
}

void VekIntersectionSurSurGen::CleanCurveSolutions() {
  // A curve that was found twice, or runs inside a longer one.
  const VekSurSurPair& pair = RequirePair();
  for (size_t i = 0; i < state_->curves.size(); ++i) {
    double places[3][4];
    state_->curves[i]->GetExtremities(places[0], places[2]), state_->curves[i]->GetMiddlePoint(places[1]);
    const auto isInOther = [&] {
      for (size_t j = 0; j < state_->curves.size(); ++j) {
        VekSurSurResultCurve& other = *state_->curves[j].Get();
        if (i != j && !other._RemovalMark && other.IsContaining(places[1]) == 2 && other.IsContaining(places[0]) &&
            other.IsContaining(places[2]))
          return true;
      }
      return false;
    };
    bool isRedundant = isInOther();
    // Along the seam of a closed surface it has a double on the other side.
    for (int k = 0; k < 4 && !isRedundant; ++k) {
      const double low = pair.domain.GetMin(k), high = pair.domain.GetMax(k), at = places[1][k];
      if (!(at == low || at == high) || places[0][k] != at || places[2][k] != at) continue;
      if (!(k % 2 ? pair.surface[k / 2]->IsClosedV() : pair.surface[k / 2]->IsClosedU())) continue;
      for (auto& place : places) place[k] = at == low ? high : low;
      isRedundant = isInOther();
      for (auto& place : places) place[k] = at;
    }
    if (isRedundant) state_->curves[i]->_RemovalMark = 1;
  }
  RemoveRedundantCurves();
}

void VekIntersectionSurSurGen::CleanPointSolutions() {
  const VekSurSurPair& pair = RequirePair();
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
    const bool isInRegion = std::any_of(state_->regions.begin(), state_->regions.end(),
                                        [&](const auto& region) { return IsPointInLoop(x, *region); });
    if (isDouble || isOnCurve || isInRegion) point.SetStatus(VekSurSurResultPoint::Rejected);
  }
  std::erase_if(state_->points, [](const auto& point) { return point->HasAnyStatus(); });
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
