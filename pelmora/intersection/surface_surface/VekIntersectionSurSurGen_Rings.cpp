// Circles that both surfaces hold, in closed form.

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>

#include "VekBallMap.h"
#include "VekCoaxialSections.h"
#include "VekEndNumbers.h"
#include "VekMathConstants.h"
#include "VekRingCurve.h"
#include "VekSharedBall.h"
#include "VekSharedSheet.h"
#include "VekSurSurState.h"
#include "VekSurface.h"
#include "VekWholeBalls.h"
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
  for (const Arc& arc : arcs)
    StoreCurveSolution(VekMakeRingCurve(state_->pair, sides, arc.start, arc.end, CurveMarched).release());
  return true;
}

// Imported balls end at their seams, as exact ones do.
bool VekIntersectionSurSurGen::ComputeWholeBalls() {
  const std::unique_ptr<VekWholeBalls> balls = VekWholeBalls::Find(RequirePair());
  const std::optional<VekSharedBall> shared = balls ? VekFindSharedBall(balls->GetExact()) : std::nullopt;
  if (!shared) return false;
  std::vector<std::vector<std::unique_ptr<VekSurSurResultCurve>>> faces;
  for (const std::vector<VekSharedBall::Use>& face : shared->faces) {
    faces.emplace_back();
    for (const VekSharedBall::Use& use : face) {
      faces.back().push_back(balls->MakeCurve(state_->pair, shared->edges[use.edge], use.inside));
      if (!faces.back().back()) return false;
    }
  }
  std::vector<std::unique_ptr<VekSurSurResultCurve>> lines;
  for (const size_t line : shared->lines) {
    const VekSharedBall::Edge& edge = shared->edges[line];
    const double angle = 0.5 * (edge.start + edge.end);
    lines.push_back(balls->MakeCurve(
        state_->pair, edge, edge.ring.centre + edge.ring.first * std::cos(angle) + edge.ring.second * std::sin(angle)));
    if (!lines.back()) return false;
  }
  VekEndNumbers numbers(*state_, RequirePair());
  for (size_t i = 0; i < faces.size(); ++i) {
    std::vector<VekSurSurResultCurve*> edges;
    std::vector<short> senses;
    for (size_t j = 0; j < faces[i].size(); ++j) {
      edges.push_back(faces[i][j].get()), senses.push_back(shared->faces[i][j].isForward ? 1 : -1);
      StoreCurveSolution(faces[i][j].release());
    }
    numbers.Renew();
    StoreRegion(edges, senses, {balls->IsUpright(0), balls->IsUpright(1)});
  }
  for (auto& line : lines) StoreCurveSolution(line.release());
  ComputeIndexes();
  return true;
}

bool VekIntersectionSurSurGen::ComputeSharedBall() {
  const VekSurSurPair& pair = RequirePair();
  if (!VekSharedSheet::IsOneBall(pair)) return ComputeWholeBalls();
  const std::optional<VekSharedBall> shared = VekFindSharedBall(pair);
  if (!shared) return false;
  const VekBallMap balls[2] = {*VekBallMap::Find(pair, 0), *VekBallMap::Find(pair, 1)};
  // Along a seam an edge gets the parameters of the side on which the shared face lies.
  const auto makeCurve = [&](const VekSharedBall::Edge& edge, const VekMathPoint* inside) {
    const VekRingOnSurface sides[2] = {*VekRingOnSurface::Find(pair, 0, edge.ring),
                                       *VekRingOnSurface::Find(pair, 1, edge.ring)};
    const double angle = 0.5 * (edge.start + edge.end);
    double move[4] = {};
    for (int i = 0; i < 2 && inside; ++i) {
      double x[2], first[2], second[2], beside[2];
      VekSurParam at;
      sides[i].Eval(angle, angle, x, first, second);
      pair.surface[i]->GetBasicSurface()->InvertPoint(*inside, pair.limits[i], at);
      at.GetParams(beside[0], beside[1]);
      const int around = balls[i].order[0];
      const double period = Vek2PI * std::fabs(balls[i].maps[0].unit);
      move[2 * i + around] = period * std::round((beside[around] - x[around]) / period);
    }
    StoreCurveSolution(VekMakeRingCurve(state_->pair, sides, edge.start, edge.end, CurveOnBorder, move).release());
    return state_->curves.back().Get();
  };
  std::array<bool, 2> isLeftInside;
  for (size_t i = 0; i < 2; ++i) {
    const VekBallMap& ball = balls[i];
    isLeftInside[i] = ((ball.x ^ ball.y) * ball.z * ball.maps[0].unit * ball.maps[1].unit > 0) == (ball.order[0] == 0);
  }
  VekEndNumbers numbers(*state_, pair);
  for (const std::vector<VekSharedBall::Use>& face : shared->faces) {
    std::vector<VekSurSurResultCurve*> edges;
    std::vector<short> senses;
    for (const VekSharedBall::Use& use : face)
      edges.push_back(makeCurve(shared->edges[use.edge], &use.inside)), senses.push_back(use.isForward ? 1 : -1);
    numbers.Renew();
    StoreRegion(edges, senses, isLeftInside);
  }
  for (const size_t line : shared->lines) makeCurve(shared->edges[line], nullptr);
  for (const VekMathPoint& place : shared->points) {
    double x[4];
    for (int i = 0; i < 2; ++i) {
      VekSurParam at;
      pair.surface[i]->InvertPoint(place, pair.limits[i], at);
      at.GetParams(x[2 * i], x[2 * i + 1]);
    }
    StorePointSolution(x, PtPlain, InitBorderBorder);
  }
  ComputeIndexes();
  return true;
}
