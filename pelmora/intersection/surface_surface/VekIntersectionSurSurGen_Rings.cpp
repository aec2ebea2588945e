// Circles that both surfaces hold, in closed form.

#include "VekCoaxialSections.h"
#include "VekMathConstants.h"
#include "VekRingCurve.h"
#include "VekSurSurState.h"
#include "VekSurface.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"

bool VekIntersectionSurSurGen::ComputeCoaxialSections() {
  const VekSurSurPair& pair = RequirePair();
  const std::optional<VekCoaxialSections> sections = VekFindCoaxialSections(pair);
  if (!sections) return false;
  for (const VekRing& ring : sections->rings)
    if (!StoreRing(ring)) {
      state_->points.clear(), state_->curves.clear();
      return false;
    }
  for (const VekMathPoint& place : sections->points) {
    VekSurParam on[2];
    double x[4];
    bool isShared = true;
    for (int i = 0; i < 2 && isShared; ++i) {
      isShared = pair.surface[i]->InvertPoint(place, pair.limits[i], on[i]) != 0;
      on[i].GetParams(x[2 * i], x[2 * i + 1]);
    }
    if (isShared) StorePointSolution(x, PtPlain, InitPole);
  }
  TurnCurvesToCircles();
  ComputeIndexes();
  return true;
}

bool VekIntersectionSurSurGen::StoreRing(const VekRing& ring) {
  const VekSurSurPair& pair = RequirePair();
  const std::optional<VekRingOnSurface> found[2] = {VekRingOnSurface::Find(pair, 0, ring),
                                                    VekRingOnSurface::Find(pair, 1, ring)};
  if (!found[0] || !found[1]) return false;
  const VekRingOnSurface sides[2] = {*found[0], *found[1]};
  std::vector<double> angles;
  for (const VekRingOnSurface& side : sides) angles.insert(angles.end(), side.GetCuts().begin(), side.GetCuts().end());
  if (angles.empty()) angles.push_back(0);
  // Rings may pass limits by up to a resolution. Between cuts closer than this, inside and outside are uncertain.
  constexpr double kOneCut = 4;  // in resolutions
  const double near = kOneCut * pair.resolution / ring.first.Norm();
  std::vector<VekRingCut> cuts = VekMergeRingCuts(angles, near);
  if (cuts.size() > 1 && cuts.front().first + Vek2PI - cuts.back().last <= near) {
    cuts.front().first = cuts.back().first - Vek2PI;
    cuts.pop_back();
  }
  const auto isInside = [&](double angle) { return sides[0].IsInside(angle) && sides[1].IsInside(angle); };
  // Whether the parameters continue without a leap at a cut. Then the ring only touches there.
  const auto evaluate = [&](double angle, double from, double* x) {
    double first[2], second[2];
    for (int i = 0; i < 2; ++i) sides[i].Eval(angle, from, x + 2 * i, first, second);
  };
  const auto goesOn = [&](const VekRingCut& cut, double before, double after) {
    double arrival[4], leave[4], leap[4];
    evaluate(cut.first, before, arrival), evaluate(cut.last, after, leave);
    for (int k = 0; k < 4; ++k) leap[k] = arrival[k] - leave[k];
    return pair.ComputeLength(leap) <= pair.resolution + 2 * (cut.last - cut.first) * ring.first.Norm();
  };
  struct Arc {
    double start, end;
  };
  const size_t n = cuts.size();
  std::vector<Arc> arcs;
  for (size_t i = 0; i < n; ++i) {
    const double start = cuts[i].last, end = i + 1 < n ? cuts[i + 1].first : cuts[0].first + Vek2PI,
                 middle = 0.5 * (start + end);
    const bool isNext = !arcs.empty() && arcs.back().end == cuts[i].first;
    if (isInside(middle)) {
      if (isNext && goesOn(cuts[i], 0.5 * (arcs.back().start + start), middle))
        arcs.back().end = end;
      else
        arcs.push_back({start, end});
    } else if (isInside(start) && !isNext) {
      const double before = 0.5 * (start + (i > 0 ? cuts[i - 1].last : cuts[n - 1].last - Vek2PI));
      double x[4];
      evaluate(start, start, x);
      if (!isInside(before)) StorePointSolution(x, PtPlain, InitBorderBorder);
    }
  }
  if (arcs.size() > 1 && arcs.front().start == cuts[0].last && arcs.back().end == cuts[0].first + Vek2PI &&
      goesOn(cuts[0], 0.5 * (arcs.back().start + arcs.back().end) - Vek2PI,
             0.5 * (arcs.front().start + arcs.front().end))) {
    arcs.front().start = arcs.back().start - Vek2PI;
    arcs.pop_back();
  }
  for (const Arc& arc : arcs) StoreCurveSolution(VekMakeRingCurve(state_->pair, sides, arc.start, arc.end).release());
  return true;
}
