// How lines on level ground lead through places that are known by the side of the plane.

#include <algorithm>
#include <cmath>
#include <utility>

#include "VekCurveNode.h"
#include "VekSectionCurves.h"
#include "VekSurSurPair.h"

using Place = VekHeightPatches::Place;

void VekSectionCurves::Spline::Bend() {
  const size_t n = x.size();
  bends.assign(n, {});
  if (n < 3) return;
  // At the ends as beside them.
  std::vector<double> diagonal(n), upper(n);
  for (size_t i = 1; i + 1 < n; ++i) {
    const double h = t[i] - t[i - 1], k = t[i + 1] - t[i];
    diagonal[i] = 2 * (h + k) + (i == 1 ? h : 0) + (i + 2 == n ? k : 0), upper[i] = k;
    for (const size_t d : {0, 1}) bends[i][d] = 6 * ((x[i + 1][d] - x[i][d]) / k - (x[i][d] - x[i - 1][d]) / h);
    if (i == 1) continue;
    const double factor = h / diagonal[i - 1];
    diagonal[i] -= factor * upper[i - 1];
    for (const size_t d : {0, 1}) bends[i][d] -= factor * bends[i - 1][d];
  }
  for (size_t i = n - 2; i > 0; --i)
    for (const size_t d : {0, 1})
      bends[i][d] = (bends[i][d] - (i + 2 < n ? upper[i] * bends[i + 1][d] : 0)) / diagonal[i];
  bends[0] = bends[1], bends[n - 1] = bends[n - 2];
}

void VekSectionCurves::Spline::Eval(double s, Place jet[3]) const {
  const auto next = std::upper_bound(t.begin() + 1, t.end() - 1, s);
  const size_t i = static_cast<size_t>(next - t.begin());
  const double h = t[i] - t[i - 1], a = (t[i] - s) / h, b = 1 - a;
  for (const size_t d : {0, 1}) {
    const double p = x[i - 1][d], q = x[i][d], m = bends[i - 1][d], n = bends[i][d];
    jet[0][d] = a * p + b * q + ((a * a * a - a) * m + (b * b * b - b) * n) * h * h / 6;
    jet[1][d] = (q - p) / h + ((1 - 3 * a * a) * m + (3 * b * b - 1) * n) * h / 6;
    jet[2][d] = a * m + b * n;
  }
}

VekCurveNode VekSectionCurves::MakeNode(const Spline& spline, double t) const {
  Place jet[3];
  spline.Eval(t - spline.start, jet);
  const Place bent = std::exchange(jet[0], heights_.KeepInside(jet[0]));
  // A line that a border holds back runs along it, unless it comes to it from inside: then it ends there.
  const auto runsAlong = [&](size_t d, const Place& from, const Place& to, const Place& way, int on) {
    const double* const speed = pair_->speed + on;
    return to[d] != from[d] && std::abs(way[d]) * speed[d] < std::abs(way[1 - d]) * speed[1 - d];
  };
  const Place way = jet[1];
  for (const size_t d : {0, 1})
    if (runsAlong(d, bent, jet[0], way, onSurface_)) jet[1][d] = jet[2][d] = 0;
  const auto& [x, first, second] = jet;
  VekCurveNode node;
  node.param = t;
  const VekSurParam at = surface_.CreateParam(x[0], x[1]);
  VekMathVector u, v, uu, uv, vv;
  surface_.EvalFirstDeriv(at, u, v), surface_.EvalSecondDeriv(at, uu, uv, vv);
  const VekCutterMap::Motion motion{surface_.EvalPoint(at), u * first[0] + v * first[1],
                                    uu * (first[0] * first[0]) + uv * (2 * first[0] * first[1]) +
                                        vv * (first[1] * first[1]) + u * second[0] + v * second[1]};
  const double s = t - spline.start;
  const size_t next = static_cast<size_t>(std::ranges::lower_bound(spline.t, s) - spline.t.begin());
  const VekCutterMap::Jet on = limits_.IsInPole(motion.at)
                                   ? limits_.GetMap().DeriveInPole(motion, 2 * s < spline.t.back())
                                   : limits_.GetMap().Derive(motion);
  const Place unbound = limits_.Unroll(on.at, spline.onCutter[std::min(next, spline.onCutter.size() - 1)]),
              onCutter = KeepOnCutter(unbound);
  for (const int d : {0, 1}) {
    const size_t k = static_cast<size_t>(d);
    node.x[onSurface_ + d] = x[k], node.first[onSurface_ + d] = first[k], node.second[onSurface_ + d] = second[k];
    node.x[onCutter_ + d] = onCutter[k];
    const bool isAlong = runsAlong(k, unbound, onCutter, on.way, onCutter_);
    node.first[onCutter_ + d] = isAlong ? 0 : on.way[k], node.second[onCutter_ + d] = isAlong ? 0 : on.bend[k];
  }
  return node;
}

// Where control points lie in one place, the surface stands still, and a line may run on in the parameters alone: by
// its length in space it would leap there.
double VekSectionCurves::MeasureStep(double length, const Place& from, const Place& to) const {
  constexpr double kSlow = 0.5;  // of the speed that the surface has on the whole
  const double* const speed = pair_->speed + onSurface_;
  return std::max(length, kSlow * std::hypot((to[0] - from[0]) * speed[0], (to[1] - from[1]) * speed[1]));
}

// A spline that keeps to the plane, or along a contact.
VekSectionCurves::Spline VekSectionCurves::Fit(const std::vector<Place>& places, bool isContact,
                                               const Place& onCutter) const {
  Spline spline;
  std::vector<Place> stops = places;
  constexpr int kMostRounds = 30;  // beside the tip of a long line it takes many
  for (int round = 0;; ++round) {
    spline.t = {0}, spline.x = {heights_.GetParams(stops[0])};
    VekMathPoint last = heights_.EvalPoint(stops[0]);
    for (size_t i = 1; i < stops.size();) {
      const VekMathPoint at = heights_.EvalPoint(stops[i]);
      const Place x = heights_.GetParams(stops[i]);
      const double next = spline.t.back() + MeasureStep(last.DistanceTo(at), spline.x.back(), x);
      if (next > spline.t.back())
        spline.t.push_back(next), spline.x.push_back(x), last = at, ++i;
      else
        stops.erase(stops.begin() + static_cast<long>(i));
    }
    spline.Bend();
    if (isContact || round == kMostRounds) break;
    std::vector<Place> finer = {stops[0]};
    double next = heights_.Eval(stops[0]);  // a typed side that counts as level is a little off itself
    for (size_t i = 1; i < stops.size(); ++i) {
      const double from = spline.t[i - 1], to = spline.t[i], own = next;
      next = heights_.Eval(stops[i]);
      double off = 0;
      for (const double s : {0.2, 0.5, 0.8}) {
        Place jet[3];
        spline.Eval(std::lerp(from, to, s), jet);
        const Place inside = heights_.KeepInside(jet[0]);
        off = std::max(off, std::abs(heights_.Eval(heights_.FindPlace(inside)) - std::lerp(own, next, s)));
        for (const size_t d : {0, 1})  // it may bend past a border
          off = std::max(off, std::abs(jet[0][d] - inside[d]) * pair_->speed[static_cast<size_t>(onSurface_) + d]);
      }
      // It falls with the fourth power of the length.
      const Place &a = stops[i - 1], &b = stops[i];
      const int parts = static_cast<int>(std::ceil(std::min(std::sqrt(std::sqrt(off / heights_.GetHair())), 3.)));
      double left = to - from;  // each place lies nearer to the next one, or the line would go back and forth
      for (int k = 1; k < parts; ++k) {
        Place x;
        const double share = static_cast<double>(k) / parts, level = std::lerp(own, next, share);
        // Where no side tells more, the chord may lie on the line.
        if (!heights_.FindOnLine(a, b, share, 0.5 * (to - from), x, level) &&
            std::abs(heights_.Eval(x) - level) > heights_.GetHair())
          continue;
        const double rest = heights_.GetLength(x, b);
        if (heights_.GetLength(a, x) < to - from && rest < left) finer.push_back(x), left = rest;
      }
      finer.push_back(stops[i]);
    }
    if (finer.size() == stops.size()) break;
    stops = std::move(finer);
  }
  spline.onCutter = limits_.GetParams(stops, onCutter);
  return spline;
}

// With places between those of a contact.
std::vector<Place> VekSectionCurves::Refine(const std::vector<Place>& places) const {
  constexpr int kSteps = 8;
  const Spline spline = Fit(places, true, limits_.GetParams(places)[0]);
  std::vector<Place> finer = {places[0]};
  for (size_t i = 1; i < spline.t.size(); ++i) {
    for (int k = 1; k < kSteps; ++k) {
      Place jet[3];
      spline.Eval(std::lerp(spline.t[i - 1], spline.t[i], static_cast<double>(k) / kSteps), jet);
      finer.push_back(heights_.FindPlace(jet[0]));
    }
    finer.push_back(heights_.FindPlace(spline.x[i]));
  }
  finer.back() = places.back();
  return finer;
}
