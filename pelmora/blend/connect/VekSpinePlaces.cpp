/*
 * Spreads places along spines and supports, and searches spines for sizes, nearest points and
 * sections. Even steps are the base, to which short arcs add places of their own; some searches
 * walk such places until something changes and then bisect, while VekFindInPlane steps along the
 * tangent from a given start. Unknowns of a side are the curve's own parameters times
 * GetParamScale, so limits and results are converted between the two.
 */
#include "VekSpinePlaces.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <memory>

#include "VekBisect.h"
#include "VekBlendSide.h"
#include "VekCurve.h"
#include "VekMathFunctionX.h"
#include "VekSpineLaw.h"
#include "VekSpreadOverArcs.h"
#include "VekTolerance.h"
#include "pelmora/distance/VekDistanceMinPtCrv.h"
#include "pelmora/factories/DistanceFactories.h"

double VekFindLargest(const VekSpineLaw& law, const VekCrvLimits& limits) {
  const VekMathFunctionX& size = *law.GetFunction();
  double largest = size.Eval(limits.GetLowParam());
  for (const double t : VekSpreadOverLaw(law, limits)) {
    if (std::isnan(largest)) break;
    // The negated comparison also holds for a value that is no number, which then replaces the
    // largest and stays: one such place makes the whole result no number.
    if (const double value = size.Eval(t); !(value <= largest)) largest = value;
  }
  return largest;
}

std::vector<double> VekSpreadOverLaw(const VekSpineLaw& law, const VekCrvLimits& limits) {
  constexpr int kSteps = 64;
  return law.SpreadOverFormulas(limits.GetLowParam(), limits.GetHighParam(), kSteps);
}

VekMathInterval VekFindConstantStretch(const VekMathFunctionX& size, const std::vector<double>& places, double t,
                                       double tolerance) {
  const double value = size.Eval(t);
  const auto isSame = [&](double at) { return std::fabs(size.Eval(at) - value) <= tolerance; };
  // Walks away from t while the size stays the same. The first place that differs is bracketed
  // with the one before it and bisected; if none differs, the end is the last place visited, or t
  // if there was none.
  const auto findEnd = [&](auto next, auto last) {
    double inside = t;
    for (; next != last; inside = *next++)
      if (!isSame(*next)) return VekBisect(inside, *next, isSame).inside;
    return inside;
  };
  // With places 0, 1, 2 and 3 and t at 1.5, the low end tries 1 and 0, the high end 2 and 3.
  const auto behind = std::upper_bound(places.begin(), places.end(), t);
  return {findEnd(std::make_reverse_iterator(behind), places.rend()), findEnd(behind, places.end())};
}

std::vector<double> VekSpreadEvenly(const VekMathInterval& range, int steps) {
  std::vector<double> values;
  // std::lerp returns the exact bounds for 0 and 1, so the ends carry no rounding.
  for (int i = 0; i <= steps; ++i) values.push_back(std::lerp(range.GetMin(), range.GetMax(), double(i) / steps));
  return values;
}

std::vector<double> VekSpreadOverSide(const VekBlendSide& side, int k, const VekMathInterval& range, int steps) {
  const double scale = side.GetParamScale(), step = range.Length() / steps;
  std::vector<double> places = VekSpreadEvenly(range, steps);
  const double low = range.GetMin() / scale, high = range.GetMax() / scale;
  const std::vector<double> all = side.GetCurve() ? VekSpreadOverArcs(side.GetCurve(), low, high, steps)
                                                  : VekSpreadOverArcs(side.GetSurface(), k, low, high, steps);
  // With steps of 2, a place is added if a neighbour is less than 1 away. The first and last lack
  // a neighbour and are left out; the even steps supply the ends.
  for (size_t i = 1; i + 1 < all.size(); ++i)
    // The ends of a short arc count as well, whatever is beside it.
    if (2 * std::min(all[i + 1] - all[i], all[i] - all[i - 1]) * scale < step) places.push_back(all[i] * scale);
  std::sort(places.begin(), places.end());
  places.erase(std::unique(places.begin(), places.end()), places.end());
  return places;
}

std::vector<double> VekSpreadOverBends(const VekBlendSide& spine, const VekMathInterval& range, int steps) {
  constexpr double kLeastTurn = 0.2;  // within a step
  const std::vector<double> even = VekSpreadEvenly(range, steps);
  std::vector<double> places, inside;
  VekMathVector last;
  double turned = 0;
  for (const double t : VekSpreadOverSide(spine, 0, range, steps)) {
    VekMathVector c[2];
    spine.EvalCurve(t, c, 1);
    if (t != even.front()) turned += last.GetAngleTo(c[1]);
    last = c[1];
    inside.push_back(t);
    // Even places come back unchanged, so an exact lookup finds them. Those between wait in
    // `inside` for the next even one: turns of 0.1 and 0.15 sum to 0.25 and keep them all, while a
    // sum up to 0.2 keeps just the even one.
    if (!std::binary_search(even.begin(), even.end(), t)) continue;
    places.insert(places.end(), turned > kLeastTurn ? inside.begin() : inside.end() - 1, inside.end());
    inside.clear(), turned = 0;
  }
  return places;
}

double VekFindNearest(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekBlendSide& spine,
                      const VekCrvLimits& limits, const VekMathVector& point) {
  const std::unique_ptr<VekDistanceMinPtCrv> foot(
      VekCreateDistanceMin(factory, configuration, VekMathPoint() + point, spine.GetCurve(), VekSkillUnrun));
  foot->SetLimits(limits);
  foot->Run();
  return foot->GetParam().GetParam() * spine.GetParamScale();
}

double VekFindInPlane(const VekBlendSide& spine, double t, const VekMathVector& point, const VekMathVector& normal) {
  constexpr int kSteps = 10;
  constexpr double kLeastSine = 0.01, kLeastPart = 0.1;  // of a step
  VekMathVector c[2], next[2];
  spine.EvalCurve(t, c, 1);
  for (int step = 0; step < kSteps; ++step) {
    const double speed = normal * c[1], away = normal * (point - c[0]);
    // This also stops where the curve has no speed, before anything is divided by it.
    if (!(std::fabs(speed) > kLeastSine * normal.Norm() * c[1].Norm())) break;
    // Beyond its ends a bent curve leads far away, so a step that comes no nearer is too long.
    double part = 1;
    const auto isNearer = [&] {
      spine.EvalCurve(t + part * away / speed, next, 1);
      return std::fabs(normal * (point - next[0])) < std::fabs(away);
    };
    while (part > kLeastPart && !isNearer()) part /= 2;
    // Parts of 1, 1/2, 1/4 and 1/8 are tried. If none comes nearer, t stays; the search also ends
    // this way once the place lies exactly in the plane, as nothing is nearer than 0.
    if (part <= kLeastPart) break;
    t += part * away / speed;
    std::copy_n(next, 2, c);
  }
  return t;
}

double VekFindSectionPlace(const VekBlendSide& spine, const VekCrvLimits& limits, double t, const VekMathVector& a,
                           const VekMathVector& b, const VekTolerance& tolerance) {
  constexpr int kPlaces = 200, kSlack = 10;  // the latter in resolutions
  const auto measure = [&](double s, const VekMathVector& point) {
    VekMathVector c[2];
    spine.EvalCurve(s, c, 1);
    return (point - c[0]) * c[1] / c[1].Norm();
  };
  const auto holdsBoth = [&](double s) {
    return std::max(std::fabs(measure(s, a)), std::fabs(measure(s, b))) <= kSlack * tolerance.Resolution();
  };
  if (holdsBoth(t)) return t;
  const double scale = spine.GetParamScale();
  const std::vector<double> places =
      VekSpreadOverSide(spine, 0, {limits.GetLowParam() * scale, limits.GetHighParam() * scale}, kPlaces);
  // A change of sign in the distance to `a` brackets a section through it. Point `b` is checked
  // only afterwards, so the walk goes on past sections that hold `a` alone.
  for (size_t k = 1; k < places.size(); ++k) {
    const bool isBefore = measure(places[k - 1], a) > 0;
    if (isBefore == (measure(places[k], a) > 0)) continue;
    const auto isStill = [&](double s) { return (measure(s, a) > 0) == isBefore; };
    if (const double place = VekBisect(places[k - 1], places[k], isStill).inside; holdsBoth(place)) return place;
  }
  return t;
}
