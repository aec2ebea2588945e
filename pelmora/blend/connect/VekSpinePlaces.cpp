#include "VekSpinePlaces.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekBisect.h"
#include "VekBlendSide.h"
#include "VekCurve.h"
#include "VekMathFunctionX.h"
#include "VekSpreadOverArcs.h"
#include "VekTolerance.h"
#include "pelmora/distance/VekDistanceMinPtCrv.h"
#include "pelmora/factories/DistanceFactories.h"

constexpr int kSamples = 64;  // of a law: both ends, and places between them

double VekFindLargest(const VekMathFunctionX& size, const VekCrvLimits& limits) {
  double largest = size.Eval(limits.GetLowParam());
  for (int k = 1; k <= kSamples && !std::isnan(largest); ++k)
    if (const double value = size.Eval(std::lerp(limits.GetLowParam(), limits.GetHighParam(), double(k) / kSamples));
        !(value <= largest))
      largest = value;
  return largest;
}

VekMathInterval VekFindConstantStretch(const VekMathFunctionX& size, const VekCrvLimits& limits, double t,
                                       double tolerance) {
  const double value = size.Eval(t);
  const auto isSame = [&](double at) { return std::fabs(size.Eval(at) - value) <= tolerance; };
  double ends[2] = {limits.GetLowParam(), limits.GetHighParam()};
  for (double& end : ends) {
    double inside = t, outside = t;
    for (int k = 1; k <= kSamples && inside == outside; ++k) {
      outside = std::lerp(t, end, double(k) / kSamples);
      if (isSame(outside)) inside = outside;
    }
    end = VekBisect(inside, outside, isSame).inside;
  }
  return {ends[0], ends[1]};
}

std::vector<double> VekSpreadEvenly(const VekMathInterval& range, int steps) {
  std::vector<double> values;
  for (int i = 0; i <= steps; ++i) values.push_back(std::lerp(range.GetMin(), range.GetMax(), double(i) / steps));
  return values;
}

std::vector<double> VekSpreadOverSide(const VekBlendSide& side, int k, const VekMathInterval& range, int steps) {
  const double scale = side.GetParamScale(), step = range.Length() / steps;
  std::vector<double> places = VekSpreadEvenly(range, steps);
  const double low = range.GetMin() / scale, high = range.GetMax() / scale;
  const std::vector<double> all = side.GetCurve() ? VekSpreadOverArcs(side.GetCurve(), low, high, steps)
                                                  : VekSpreadOverArcs(side.GetSurface(), k, low, high, steps);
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
    if (!(std::fabs(speed) > kLeastSine * normal.Norm() * c[1].Norm())) break;
    // Beyond its ends a bent curve leads far away, so a step that comes no nearer is too long.
    double part = 1;
    const auto isNearer = [&] {
      spine.EvalCurve(t + part * away / speed, next, 1);
      return std::fabs(normal * (point - next[0])) < std::fabs(away);
    };
    while (part > kLeastPart && !isNearer()) part /= 2;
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
  const auto locate = [&](int k) {
    return std::lerp(limits.GetLowParam(), limits.GetHighParam(), double(k) / kPlaces) * spine.GetParamScale();
  };
  for (int k = 0; k < kPlaces; ++k) {
    const bool isBefore = measure(locate(k), a) > 0;
    if (isBefore == (measure(locate(k + 1), a) > 0)) continue;
    const auto isStill = [&](double s) { return (measure(s, a) > 0) == isBefore; };
    if (const double place = VekBisect(locate(k), locate(k + 1), isStill).inside; holdsBoth(place)) return place;
  }
  return t;
}
