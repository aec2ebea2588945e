/*
 * Rules out intersections between surfaces cheaply, before they are computed. A result of 0 means
 * that the surfaces were found apart or input was missing; 1 means merely that they could not be
 * separated. The general test halves pairs of surface cells until none is left or a limit is
 * reached, and the variants for particular surfaces end in it, some after comparing boxes. The
 * implicit test instead evaluates the equation of one surface over the patch boxes of the other.
 */
#include "pelmora/intersection/IsSurfaceIntersecting.h"

#include <algorithm>
#include <vector>

#include "VekFactoryTools.h"
#include "VekMathBox.h"
#include "VekMathFunctionRN.h"
#include "VekMathInterruption.h"
#include "VekMathInterval.h"
#include "VekMathIntervalND.h"
#include "VekOzmnull.h"
#include "VekSurface.h"
#include "VekSurfaceCells.h"
#include "VekTolerance.h"

int IsSurfaceIntersecting(VekSoftwareConfiguration*, const VekSurface* first, const VekSurLimits* onFirst,
                          const VekSurface* second, const VekSurLimits* onSecond, const VekMathBox& box,
                          double tolerance) {
  if (VekIsMissing(first, second) || !onFirst || !onSecond) {
    VekOzmnull();
    return 0;
  }
  VekSurfaceCells cells[2] = {{first, *onFirst}, {second, *onSecond}};
  double limits[6];  // low and high of x, y, z
  box.GetLimits(limits);
  // An empty box sets no restriction. Otherwise a cell is dropped if it misses the box by more
  // than the tolerance along one axis.
  const auto isInBox = [&](const VekSurfaceCell& cell) {
    for (int k = 0; k < 3 && !box.IsEmpty(); ++k)
      if (cell.low[k] > limits[2 * k + 1] + tolerance || cell.high[k] < limits[2 * k] - tolerance) return false;
    return true;
  };
  std::vector<VekBoxTree::Pair> pairs = VekSurfaceCells::FindNear(cells[0], cells[1], tolerance), next;
  // Finer decisions are left to the intersection itself.
  constexpr size_t kMostPairs = 4000;
  constexpr int kMostRounds = 40;
  // The limit is tested between rounds, and a round at most doubles the pairs, so up to 8000 may
  // arise before the loop ends with 1. Without pairs at the start, the first round yields none and
  // the answer is 0.
  for (int round = 0; round < kMostRounds && pairs.size() <= kMostPairs; ++round) {
    next.clear();
    for (const VekBoxTree::Pair& pair : pairs) {
      VekMathInterruption::Check();
      const VekSurfaceCell &a = cells[0][pair.first], &b = cells[1][pair.second];
      if (!isInBox(a) || !isInBox(b) || AreApart(a, b, tolerance)) continue;
      // Halving the larger cell keeps both of similar size, so that the separation test gains from
      // each split. The halves have consecutive indices.
      if (std::max(a.size[0], a.size[1]) >= std::max(b.size[0], b.size[1])) {
        const int child = cells[0].GetChildren(pair.first);
        next.push_back({child, pair.second}), next.push_back({child + 1, pair.second});
      } else {
        const int child = cells[1].GetChildren(pair.second);
        next.push_back({pair.first, child}), next.push_back({pair.first, child + 1});
      }
    }
    pairs.swap(next);
    if (pairs.empty()) return 0;
  }
  return 1;
}

// Compares the three boxes in a ring: first with second, second with the common box, that one with
// the first. One separated pair is enough for 0. Empty boxes prove nothing and are passed over;
// the cells then decide.
int IsCanonicalIntersecting(VekSoftwareConfiguration* configuration, const VekSurface* first,
                            const VekSurLimits* onFirst, const VekMathBox& aroundFirst, const VekSurface* second,
                            const VekSurLimits* onSecond, const VekMathBox& aroundSecond, const VekMathBox& box,
                            double tolerance) {
  const VekMathBox* const boxes[3] = {&aroundFirst, &aroundSecond, &box};
  for (int i = 0; i < 3; ++i) {
    const VekMathBox &a = *boxes[i], &b = *boxes[(i + 1) % 3];
    if (!a.IsEmpty() && !b.IsEmpty() && !a.IsIntersecting(b, tolerance)) return 0;
  }
  return IsSurfaceIntersecting(configuration, first, onFirst, second, onSecond, box, tolerance);
}

// The fillet itself is subdivided like other surfaces, without a box to restrict it.
int IsFilletSurfaceIntersecting(VekSoftwareConfiguration* configuration, const VekSurface* first, const VekSurface*,
                                const VekSurLimits* onFirst, const VekSurface* second, const VekSurface*,
                                const VekSurLimits* onSecond, double tolerance) {
  return IsSurfaceIntersecting(configuration, first, onFirst, second, onSecond, {}, tolerance);
}

int IsFilletTorusIntersecting(VekSoftwareConfiguration* configuration, const VekSurface* fillet,
                              const VekSurLimits* onFillet, const VekSurface* other, const VekSurLimits* onOther,
                              double tolerance) {
  return IsSurfaceIntersecting(configuration, fillet, onFillet, other, onOther, {}, tolerance);
}

// Offsets are tested through their own cells as well, so their bases need not be consulted.
int IsOffsetIdenticalIntersecting(VekSoftwareConfiguration* configuration, const VekSurface* first, const VekSurface*,
                                  const VekSurLimits* onFirst, const VekSurface* second, const VekSurface*,
                                  const VekSurLimits* onSecond, double tolerance) {
  return IsSurfaceIntersecting(configuration, first, onFirst, second, onSecond, {}, tolerance);
}

int IsOffsetOffsetIntersecting(VekSoftwareConfiguration* configuration, const VekSurface* first, const VekSurface*,
                               const VekSurLimits* onFirst, const VekSurface* second, const VekSurface*,
                               const VekSurLimits* onSecond, double tolerance) {
  return IsSurfaceIntersecting(configuration, first, onFirst, second, onSecond, {}, tolerance);
}

int IsTabCylinderIntersecting(VekSoftwareConfiguration* configuration, const VekSurface* first,
                              const VekSurLimits* onFirst, const VekMathBox& aroundFirst, const VekSurface* second,
                              const VekSurLimits* onSecond, const VekMathBox& aroundSecond, const VekMathBox& box) {
  // A missing first surface cannot be asked for its resolution; with 0 instead, the call goes on
  // to the checks that handle it.
  return IsCanonicalIntersecting(configuration, first, onFirst, aroundFirst, second, onSecond, aroundSecond, box,
                                 VekIsGiven(first) ? first->GetToleranceObject().Resolution() : 0);
}

// Looks for a patch of the other surface on which the equation may become 0. Interval evaluation
// encloses the true values but may be wider, so 1 is no proof of a common point.
int IsImplicitIntersecting(VekSoftwareConfiguration*, const VekSurface* surface, const VekSurface* other,
                           const VekSurLimits* onOther, const VekMathBox& aroundOther, const VekMathBox& box,
                           double tolerance) {
  if (VekIsMissing(surface, other) || !onOther) {
    VekOzmnull();
    return 0;
  }
  const VekMathFunctionRN* const equation = surface->GetBasicSurface()->GetImplicitEquation();
  // Without an equation nothing can be ruled out.
  if (!equation) return 1;
  const VekMathBox& inside = box.IsEmpty() ? aroundOther : box;
  double low[2], high[2];
  int first[2], last[2];
  onOther->GetLocalExtremities(low[0], low[1], high[0], high[1], first[0], first[1], last[0], last[1]);
  for (int i = first[0]; i <= last[0]; ++i)
    for (int j = first[1]; j <= last[1]; ++j) {
      VekMathBox patch;
      other->GetPatchBox(i, j, patch);
      // Cut before it is inflated: a patch that misses the box is skipped by the next line, and
      // the tolerance widens just what remains.
      if (!inside.IsEmpty()) patch.SetToIntersection(inside);
      if (patch.IsEmpty()) continue;
      patch.Inflate(tolerance);
      double bounds[6];
      patch.GetLimits(bounds);
      const VekMathInterval image = equation->Eval(VekMathIntervalND(3, bounds));
      // An image from -0.5 to 2 contains 0 and ends the search; one from 0.1 to 2 excludes this
      // patch and the loop goes on.
      if (image.GetMin() <= 0 && image.GetMax() >= 0) return 1;
    }
  return 0;
}
