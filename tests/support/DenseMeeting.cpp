/*
 * Finds where a curve comes near a surface by cutting both into pieces, putting a ball around each
 * piece and descending from pairs of balls that lie close together. The constructor fixes the
 * ranges to which Descend clamps; Sample builds the balls, and Find and GetNearest choose the
 * pairs to refine. Find drops a place that StaysOn can join to one already found, which leaves one
 * for each passage. Nothing is cached, so each query samples the curve and the surface again.
 */
#include "DenseMeeting.h"

#include <algorithm>
#include <cmath>

#include "VekCurve.h"
#include "VekSurface.h"

DenseMeetings::DenseMeetings(const VekCurve* curve, const VekCrvLimits& limits, const VekSurface* surface,
                             const VekSurLimits& area, int samplesPerArc, int samplesPerPatch)
    : curve_(curve), surface_(surface), samplesPerArc_(samplesPerArc), samplesPerPatch_(samplesPerPatch) {
  limits.GetExtremities(from_[0], to_[0]);
  area.GetExtremities(from_[1], from_[2], to_[1], to_[2]);
}

// Damped Gauss-Newton steps that stay inside the limits.
DenseMeetings::Place DenseMeetings::Descend(Place place, bool movesOnCurve) const {
  double damping = 1e-3, x[3] = {place.w, place.u, place.v};
  // The caller's distance is ignored. Starting from HUGE_VAL makes the first evaluation count as
  // progress, which fills gap and columns before the step below reads them.
  place.distance = HUGE_VAL;
  VekMathVector columns[3], gap;
  for (int pass = 0; pass < 200 && damping < 1e9; ++pass) {
    const VekCrvParam w = curve_->CreateParam(x[0]);
    const VekSurParam uv = surface_->CreateParam(x[1], x[2]);
    const VekMathVector there = curve_->EvalPoint(w) - surface_->EvalPoint(uv);
    const double distance = there.Norm();
    if (distance < place.distance) {
      const bool isDone = place.distance - distance < 1e-13 * (1 + distance);
      place = {x[0], x[1], x[2], distance};
      gap = there;
      if (isDone) break;
      // A zero column counts as held below, so w stays where the caller put it.
      columns[0] = movesOnCurve ? curve_->EvalFirstDeriv(w) : VekMathVector();
      VekMathVector su, sv;
      surface_->EvalFirstDeriv(uv, su, sv);
      columns[1] = -su, columns[2] = -sv;
      damping *= 0.2;
    } else {
      // The place, gap and columns still belong to the last accepted point, so the next pass
      // retries from there with a shorter step.
      damping = std::max(1e-10, damping * 5);
    }
    const double at[3] = {place.w, place.u, place.v};
    double m[3][4], step[3] = {0, 0, 0};
    bool isHeld[3];
    for (int i = 0; i < 3; ++i) {
      // The pull is the negative slope of half the squared distance. A parameter at its limit that
      // is pulled outward is held, so that the other two are solved without counting on a move the
      // clamp would undo.
      const double pull = -(columns[i] * gap);
      isHeld[i] = columns[i].SquareNorm() == 0 || (at[i] <= from_[i] && pull <= 0) || (at[i] >= to_[i] && pull >= 0);
      for (int j = 0; j < 3; ++j) m[i][j] = columns[i] * columns[j];
      m[i][i] *= 1 + damping, m[i][3] = pull;
    }
    // Gauss-Seidel passes solve what is symmetric and positive.
    for (int sweep = 0; sweep < 60; ++sweep)
      for (int i = 0; i < 3; ++i) {
        if (isHeld[i]) continue;
        double sum = m[i][3];
        for (int j = 0; j < 3; ++j)
          if (j != i) sum -= m[i][j] * step[j];
        step[i] = sum / m[i][i];
      }
    for (int i = 0; i < 3; ++i) x[i] = std::clamp(at[i] + step[i], from_[i], to_[i]);
  }
  return place;
}

void DenseMeetings::Sample(std::vector<Ball>& onCurve, std::vector<Ball>& onSurface) const {
  std::vector<double> ws, ends[2];
  // The end b is left out because the next span or the final high adds it. An empty span, as from
  // a repeated knot, adds nothing.
  const auto addSteps = [](std::vector<double>& steps, double a, double b, int n) {
    if (!(b > a)) return;
    for (int i = 0; i < n; ++i) steps.push_back(a + (b - a) * i / n);
  };
  // Even steps within each arc and patch.
  const auto split = [&](std::vector<double>& steps, std::vector<double> knots, double low, double high, int n) {
    std::erase_if(knots, [&](double knot) { return knot <= low || knot >= high; });
    knots.push_back(high);
    std::sort(knots.begin(), knots.end());
    // Few spans get more steps each: with n = 14 a single span gets 56, two get 28 each, and four
    // or more get 14.
    const int each = std::max(n, 4 * n / static_cast<int>(knots.size()));
    double from = low;
    for (const double knot : knots) addSteps(steps, from, knot, each), from = knot;
    steps.push_back(high);
  };
  std::vector<double> knots;
  VekCrvLimits arc;
  for (int i = 1; i <= curve_->GetNumberOfArcs(); ++i)
    if (curve_->GetArcLimits(i, arc), !arc.IsEmpty()) knots.push_back(arc.GetLowParam());
  split(ws, knots, from_[0], to_[0], samplesPerArc_);
  int n[2];
  surface_->GetNumberOfPatches(n[0], n[1]);
  for (int k = 0; k < 2; ++k) {
    knots.clear();
    for (int i = 1; i <= n[k]; ++i) {
      VekSurLimits patch;
      // Knots in u come from the first row of patches and knots in v from the first column, which
      // relies on the patches forming a grid.
      surface_->GetPatchLimits(k ? 1 : i, k ? i : 1, patch);
      if (!patch.IsEmpty()) knots.push_back(k ? patch.GetLow().GetParamV() : patch.GetLow().GetParamU());
    }
    split(ends[k], knots, from_[k + 1], to_[k + 1], samplesPerPatch_);
  }
  const auto addBall = [](std::vector<Ball>& balls, const std::vector<VekMathPoint>& points, double w, double u,
                          double v) {
    Ball ball{VekMathPoint(), 0, w, u, v};
    VekMathVector sum;
    for (const VekMathPoint& p : points) sum = sum + (p - points[0]);
    ball.centre = points[0] + sum / double(points.size());
    for (const VekMathPoint& p : points) ball.radius = std::max(ball.radius, ball.centre.DistanceTo(p));
    // The margin allows for bulges between the sampled points. It is an estimate, not a proven
    // bound, so coarser sampling makes it less reliable.
    ball.radius *= 1.3;
    balls.push_back(ball);
  };
  const auto onC = [&](double w) { return curve_->EvalPoint(curve_->CreateParam(w)); };
  const auto onS = [&](double u, double v) { return surface_->EvalPoint(surface_->CreateParam(u, v)); };
  for (size_t i = 0; i + 1 < ws.size(); ++i) {
    const double w = 0.5 * (ws[i] + ws[i + 1]);
    addBall(onCurve, {onC(w), onC(ws[i]), onC(ws[i + 1])}, w, 0, 0);
  }
  const size_t columns = ends[1].size();
  std::vector<VekMathPoint> grid;
  // One row for each u, so node (i, j) lies at i * columns + j, the index used for the cell
  // corners below.
  for (const double u : ends[0])
    for (const double v : ends[1]) grid.push_back(onS(u, v));
  for (size_t i = 0; i + 1 < ends[0].size(); ++i)
    for (size_t j = 0; j + 1 < columns; ++j) {
      const double u = 0.5 * (ends[0][i] + ends[0][i + 1]), v = 0.5 * (ends[1][j] + ends[1][j + 1]);
      addBall(onSurface,
              {onS(u, v), grid[i * columns + j], grid[i * columns + j + 1], grid[(i + 1) * columns + j],
               grid[(i + 1) * columns + j + 1]},
              0, u, v);
    }
}

DenseMeetings::Place DenseMeetings::GetNearest() const {
  std::vector<Ball> onCurve, onSurface;
  Sample(onCurve, onSurface);
  Place nearest{0, 0, 0, HUGE_VAL};
  const auto getGap = [](const Ball& a, const Ball& b) { return a.centre.DistanceTo(b.centre) - a.radius - b.radius; };
  // Pairs whose balls come nearest are looked at first.
  struct Pair {
    double gap;
    const Ball *a, *b;
  };
  std::vector<Pair> pairs;
  for (const Ball& a : onCurve)
    for (const Ball& b : onSurface) pairs.push_back({getGap(a, b), &a, &b});
  std::sort(pairs.begin(), pairs.end(), [](const Pair& p, const Pair& q) { return p.gap < q.gap; });
  int tries = 0;
  for (const Pair& pair : pairs) {
    // The pairs are sorted by gap, so once a gap reaches the best distance the later ones cannot
    // promise less. Overlapping balls have a negative gap and come first; the count limits the
    // work where very many overlap.
    if (pair.gap >= nearest.distance || ++tries > 4000) break;
    const Place place = Descend({pair.a->w, pair.b->u, pair.b->v, 0}, true);
    if (place.distance < nearest.distance) nearest = place;
  }
  return nearest;
}

std::vector<DenseMeetings::Place> DenseMeetings::Find(double reach) const {
  std::vector<Ball> onCurve, onSurface;
  Sample(onCurve, onSurface);
  std::vector<Place> found;
  for (const Ball& a : onCurve)
    for (const Ball& b : onSurface) {
      const double sum = a.radius + b.radius + reach;
      if (a.centre.SquareDistanceTo(b.centre) > sum * sum) continue;
      const Place place = Descend({a.w, b.u, b.v, 0}, true);
      if (place.distance > reach) continue;
      // The cheap comparison of parameters comes first and spares the walk in StaysOn for repeated
      // hits. The first place found in a passage stays, even if a later one is nearer.
      const bool isKnown = std::any_of(found.begin(), found.end(), [&](const Place& known) {
        return (std::fabs(known.w - place.w) + std::fabs(known.u - place.u) + std::fabs(known.v - place.v) <
                1e-3 * reach) ||
               StaysOn(known, place, reach);
      });
      if (!isKnown) found.push_back(place);
    }
  return found;
}

bool DenseMeetings::StaysOn(const Place& a, const Place& b, double reach) const {
  constexpr int kSteps = 24;
  const bool isClosed[2] = {surface_->IsClosedU() != 0, surface_->IsClosedV() != 0};
  const auto at = [&](const Place& place) { return surface_->EvalPoint(surface_->CreateParam(place.u, place.v)); };
  Place foot = a;
  for (int i = 1; i <= kSteps; ++i) {
    // From the last foot on, over a seam too.
    const Place last = foot;
    foot.distance = HUGE_VAL;
    for (const int du : {0, -1, 1})
      for (const int dv : {0, -1, 1}) {
        // A shift by a whole period is tried only where the surface is closed. With u from 0 to 1,
        // a foot at 0.02 shifted to 1.02 is within the slack and clamped to 1, while a foot at 0.5
        // shifted to 1.5 is skipped.
        if ((du && !isClosed[0]) || (dv && !isClosed[1])) continue;
        Place start = last;
        start.w = a.w + i * (b.w - a.w) / kSteps;
        start.u += du * (to_[1] - from_[1]), start.v += dv * (to_[2] - from_[2]);
        const double slack[2] = {0.1 * (to_[1] - from_[1]), 0.1 * (to_[2] - from_[2])};
        if (start.u < from_[1] - slack[0] || start.u > to_[1] + slack[0] || start.v < from_[2] - slack[1] ||
            start.v > to_[2] + slack[1])
          continue;
        start.u = std::clamp(start.u, from_[1], to_[1]), start.v = std::clamp(start.v, from_[2], to_[2]);
        const Place next = Descend(start, false);
        if (next.distance < foot.distance) foot = next;
      }
    if (!(foot.distance <= reach)) return false;
    // It must not leap to another sheet.
    const double speed = curve_->EvalFirstDeriv(curve_->CreateParam(foot.w)).Norm();
    // The foot may move three times as far as the curve does at its present speed, plus 4 * reach.
    // With a reach of 0.01 and a curve step of 0.1 that is 0.34.
    if (at(last).DistanceTo(at(foot)) > 4 * reach + 3 * std::fabs(foot.w - last.w) * speed) return false;
  }
  // Arriving at the w of b is not enough, as another sheet may pass there too. Points are compared
  // instead of parameters, because these differ across a seam.
  return at(foot).DistanceTo(at(b)) <= 4 * reach;
}
