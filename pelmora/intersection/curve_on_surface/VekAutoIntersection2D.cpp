/*
 * Finds the pairs of values at which a plane curve, given by two piecewise functions, meets itself
 * within an interval. Run cuts the interval into smooth arcs and stores the pairs found on them;
 * GetPoint and FilterNestedLoops only read what the last Run stored.
 */
#include "pelmora/intersection/VekAutoIntersection2D.h"

#include <algorithm>

#include "VekMathInterval.h"
#include "VekMathPiecewiseX.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmnull.h"
#include "VekReportIf.h"
#include "VekSelfCrossings.h"
#include "VekSurface.h"
#include "VekTolerance.h"

VekAutoIntersection2D::VekAutoIntersection2D(VekSoftwareConfiguration* configuration, const VekMathPiecewiseX* x,
                                             const VekMathPiecewiseX* y, const double interval[2],
                                             const VekSurface* surface)
    : configuration_(configuration), x_(x), y_(y), low_(interval[0]), high_(interval[1]), surface_(surface) {}

VekAutoIntersection2D::~VekAutoIntersection2D() = default;

int VekAutoIntersection2D::Run() {
  pairs_.clear();
  if (VekReportIf(!x_ || !y_)) return 1;
  // Both functions are smooth between the bounds of either.
  std::vector<double> bounds = {low_, high_};
  // Bounds outside the interval or at its ends add nothing. For 0 to 10 with bounds 0, 4, 12 and
  // 4, 7, the arcs are 0 to 4, 4 to 7 and 7 to 10.
  for (const VekMathPiecewiseX* f : {x_, y_})
    for (int i = 0; i <= f->GetNumberOfPieces(); ++i)
      if (f->GetBounds()[i] > low_ && f->GetBounds()[i] < high_) bounds.push_back(f->GetBounds()[i]);
  std::ranges::sort(bounds);
  bounds.erase(std::unique(bounds.begin(), bounds.end()), bounds.end());
  std::vector<VekPlaneArc> arcs;
  for (size_t i = 0; i + 1 < bounds.size(); ++i) arcs.push_back({{x_, y_}, bounds[i], bounds[i + 1], 0});
  const VekTolerance& tolerance = surface_ ? surface_->GetToleranceObject() : VekGetDefaultTolerance();
  for (const auto& [a, b] : VekFindSelfCrossings(configuration_.Get(), tolerance, surface_, arcs, most_))
    pairs_.push_back({a, b});
  return 0;
}

void VekAutoIntersection2D::GetPoint(int i, double& a, double& b) const {
  if (i < 0 || i >= GetNumberOfPoints()) return VekOzmnull();
  a = pairs_[static_cast<size_t>(i)].a, b = pairs_[static_cast<size_t>(i)].b;
}

// Each pair is compared only with those kept before it, so the order of pairs_ matters. After (1,
// 8), the pair (2, 5) is dropped but (6, 9) stays.
void VekAutoIntersection2D::FilterNestedLoops(VekMathSetOfPointsND& pairs) const {
  std::vector<Pair> kept;
  for (const Pair& pair : pairs_) {
    if (std::ranges::any_of(kept, [&](const Pair& outer) { return pair.a >= outer.a && pair.b <= outer.b; })) continue;
    kept.push_back(pair);
    const double row[2] = {pair.a, pair.b};
    pairs.AddPoint(row);
  }
}
