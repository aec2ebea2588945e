// Where a curve has ended, and goes on: at borders that it only touches, creases, seams and poles.

#include <algorithm>
#include <cmath>

#include "VekCurvesByPlace.h"
#include "VekFoldTest.h"
#include "VekPlacesInSpace.h"
#include "VekSurSurSearch.h"
#include "VekSurSurState.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"

// Where a curve ends in a pole, finds a place beside it on the curve in which it goes on: of those that leave the pole
// the straightest one.
static bool FindBeyondPole(const VekSurSurPair& pair, VekSurSurResultCurve& curve, bool isStart, double* x) {
  double end[4];
  curve.GetExtremity(isStart, end);
  for (int k = 0; k < 4; ++k) {
    const double low = pair.domain.GetMin(k), high = pair.domain.GetMax(k),
                 pole = end[k] - low < high - end[k] ? low : high;
    if (std::fabs(end[k] - pole) * pair.speed[k] > pair.resolution || !pair.IsPole(k, pole)) continue;
    VekSurSurSearch search(pair);
    if (VekFoldTest::AreOffsets(pair)) search.SetFoldTest(std::make_shared<VekFoldTest>(pair));
    const std::vector<VekSurSurSearch::Find> leaving = search.FindOnLine(k, pair.GetLineBesidePole(k, pole));
    const VekMathPoint tip = pair.EvalPoint(end);
    const auto arrival =
        std::ranges::find_if(leaving, [&](const auto& find) { return VekPassesThrough(curve, find.x); });
    if (arrival == leaving.end()) continue;
    const VekMathVector way = tip - arrival->place;
    double straightest = -HUGE_VAL;
    for (const VekSurSurSearch::Find& find : leaving) {
      if (&find == &*arrival) continue;
      const VekMathVector on = find.place - tip;
      const double cosine = way * on / (way.Norm() * on.Norm());
      if (cosine > straightest) straightest = cosine, std::copy_n(find.x, 4, x);
    }
    if (straightest > -HUGE_VAL) return true;
  }
  return false;
}

// A curve that ends on a crease goes on from there in another direction. Mostly that part has a start of its own, but
// not where it stays close to the crease.
void VekIntersectionSurSurGen::GoOnBeyondCrease(const double* end, VekPlacesInSpace& ends) {
  const VekSurSurPair& pair = RequirePair();
  for (const VekCrease& crease : RequireWidePair()->creases) {
    const double below = std::nextafter(crease.value, -1e300), at = end[crease.k];
    if (at != crease.value && at != below) continue;
    double x[4], tangents[4 * 3];
    std::copy_n(end, 4, x);
    x[crease.k] = at == below ? crease.value : below;
    if (pair.ComputeGap(x) > pair.resolution) continue;  // the surface is torn there
    double other[4];
    while (ends.GetSize() < 2 * state_->curves.size()) {
      state_->curves[ends.GetSize() / 2]->GetExtremity(ends.GetSize() % 2 == 0, other);
      ends.Add(pair.EvalPoint(other));
    }
    constexpr double kFar = 10;  // in resolutions: surely another place
    bool isKnown = false;
    ends.VisitNear(pair.EvalPoint(x), kFar * pair.resolution, [&](size_t i) {
      if (isKnown) return;
      for (const bool isStart : {true, false}) {  // the curve may have been turned round
        state_->curves[i / 2]->GetExtremity(isStart, other);
        isKnown = isKnown || (other[crease.k] == x[crease.k] && pair.IsSamePlace(other, x));
      }
    });
    VekSurSurResultPoint* const start = isKnown ? nullptr : StorePointSolution(x, PtBothWays, InitLoop);
    if (!start) continue;
    int n = 0;
    ComputeMarchingTangent(x, n, tangents);
    start->SetSingularPointType(RequirePair().system->GetLastSingularPointClassification());
    // Where both surfaces bend along one line, they still share it beyond the crease of one of them. It is known, and
    // the ends of what is marched along it would go on for ever.
    constexpr double kAlong = 1e-5;  // the sine of an angle with the crease
    if (n > 0 && start->IsSingular() != 1 && !pair.RunsAlong(crease.k, tangents, kAlong)) {
      ReverseTangent(start, x, tangents);
      SingleComponentMarching(start, false, false);
    }
    if (!start->HasAnyStatus()) start->SetStatus(VekSurSurResultPoint::Rejected);  // it ends there indeed
  }
}

// A curve that lies on a border was found within the limits only. The longer one that is marched from it replaces it.
void VekIntersectionSurSurGen::GoOnBeyondBorders() {
  if (!state_->reaches[0] && !state_->reaches[1]) return;
  // `seam`: the parameter that the curve must cross there, if any. It then leaves inwards.
  const auto march = [&](const double* x, int seam, bool isHigh) {
    const VekSurSurPair& pair = *RequireWidePair();
    double tangents[4 * 3];
    int count = 0;
    VekSurSurResultPoint start(GetFactory(), state_->configuration.Get(), state_->surfaces[0], state_->surfaces[1], x,
                               PtBothWays);
    ComputeMarchingTangent(x, count, tangents);
    start.SetSingularPointType(RequirePair().system->GetLastSingularPointClassification());
    if (count != 1) return;
    constexpr double kAlong = 1e-3;  // the sine of an angle with the seam
    if (seam >= 0 && pair.RunsAlong(seam, tangents, kAlong)) return;
    if (seam >= 0 && (tangents[seam] > 0) == isHigh)
      for (int k = 0; k < 4; ++k) tangents[k] = -tangents[k];
    start.SetTangent(tangents);
    if (start.IsSingular() == 1)
      MarchContact(&start);
    else
      SingleComponentMarching(&start, seam >= 0, false);
  };
  for (size_t i = 0, n = state_->curves.size(); i < n; ++i) {
    if (state_->curves[i]->GetCreatorFlag() != CurveOnBorder) continue;
    double x[4];
    state_->curves[i]->GetMiddlePoint(x);
    march(x, -1, false);
  }
  // Seams and poles are no borders to reach: what ends there goes on behind them.
  const VekSurSurPair& pair = *RequireWidePair();
  const auto isKnown = [&](const auto& test) {
    return std::any_of(state_->curves.begin(), state_->curves.end(), test);
  };
  for (size_t i = 0; i < state_->curves.size(); ++i) {
    for (int end = 0; end < 8; ++end) {
      const int k = end / 2;
      double x[4];
      state_->curves[i]->GetExtremity(end % 2 == 0, x);
      if (!pair.CrossSeam(k, x)) continue;
      const auto beginsThere = [&](const VekSurSurCurveRef& curve) {
        double ends[2][4];
        curve->GetExtremities(ends[0], ends[1]);
        return pair.IsSamePlace(ends[0], x) || pair.IsSamePlace(ends[1], x);
      };
      if (!isKnown(beginsThere)) march(x, k, x[k] == pair.domain.GetMax(k));
    }
    for (const bool isStart : {true, false}) {
      double x[4];
      if (FindBeyondPole(pair, *state_->curves[i].Get(), isStart, x) &&
          !isKnown([&](VekSurSurCurveRef& curve) { return VekPassesThrough(*curve.Get(), x); }))
        march(x, -1, false);
    }
  }
}
