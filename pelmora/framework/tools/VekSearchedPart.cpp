#include "VekSearchedPart.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "VekCone.h"
#include "VekConic.h"
#include "VekCrvLimits.h"
#include "VekMathBox.h"
#include "VekPConic.h"
#include "VekProcOffsetSurface.h"
#include "VekSurLimits.h"
#include "VekSurface.h"
#include "VekTabulatedCylinder.h"
#include "VekTolerance.h"

namespace {

double GetPeriod(const VekCurve& curve) {
  if (const auto* const conic = dynamic_cast<const VekConic*>(&curve)) return conic->GetPeriod();
  if (const auto* const conic = dynamic_cast<const VekPConic*>(&curve)) return conic->GetPeriod();
  return 0;
}

// Returns how far a curve goes from a place in the model towards one outside before it leaves the model.
template <class IsInside>
double FindWayOut(double from, double to, const IsInside& isInside) {
  constexpr int kHalvings = 60;
  double inside = 0, outside = std::fabs(to - from);
  for (int i = 0; i < kHalvings; ++i) {
    const double least = std::max(inside, 1.);
    const double half = outside > 100 * least ? std::sqrt(outside * least) : std::midpoint(inside, outside);
    (isInside(to > from ? from + half : from - half) ? inside : outside) = half;
  }
  return inside;
}

}  // namespace

VekCrvLimits VekGetOneTurn(const VekCurve& curve, const VekCrvLimits& limits) {
  const double period = GetPeriod(curve);
  double low, high;
  limits.GetExtremities(low, high);
  if (!(period > 0 && high - low > period * (1 + 1e-9))) return limits;
  const double start = std::clamp(curve.GetMaxLimits().GetLowParam(), low, high - period);
  return VekCrvLimits(start, start + period, curve.GetParamReference());
}

VekCrvLimits VekGetSearchedPart(const VekCurve& curve, const VekCrvLimits& limits) {
  double low, high, first, last;
  limits.GetExtremities(low, high);
  curve.GetMaxLimits().GetExtremities(first, last);
  if ((low >= first && high <= last) || !(low < high)) return limits;
  if (GetPeriod(curve) > 0) return VekGetOneTurn(curve, limits);
  const double size = curve.GetToleranceObject().ModelSize();
  const auto isInside = [&](double t) {
    const VekMathPoint place = curve.EvalPoint(curve.CreateParam(t));
    return std::fabs(place[0]) <= size && std::fabs(place[1]) <= size && std::fabs(place[2]) <= size;
  };
  const double middle = std::clamp(std::midpoint(first, last), low, high);
  if (!isInside(middle)) return limits;
  first = std::clamp(first, low, high), last = std::clamp(last, low, high);
  if (!isInside(first)) first = middle;
  if (!isInside(last)) last = middle;
  const bool isLowInside = isInside(low), isHighInside = isInside(high);
  if (isLowInside && isHighInside) return limits;
  if (!isLowInside) low = first - FindWayOut(first, low, isInside);
  if (!isHighInside) high = last + FindWayOut(last, high, isInside);
  return VekCrvLimits(low, high, curve.GetParamReference());
}

VekSurLimits VekGetSearchedPart(const VekSurface& surface, const VekSurLimits& limits) {
  constexpr double kMuchWider = 10;
  double low[2], high[2], first[2], last[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  surface.GetMaxLimits().GetExtremities(first[0], first[1], last[0], last[1]);
  bool isCut = false;
  for (int k = 0; k < 2; ++k) {
    if (!(high[k] - low[k] > kMuchWider * (last[k] - first[k])) || high[k] <= first[k] || low[k] >= last[k]) continue;
    low[k] = std::max(low[k], first[k]), high[k] = std::min(high[k], last[k]), isCut = true;
  }
  return isCut ? VekSurLimits(low[0], low[1], high[0], high[1], surface.GetParamReference()) : limits;
}

VekSurLimits VekGetPartNearBox(const VekSurface& surface, const VekSurLimits& limits, const VekMathBox& box) {
  constexpr double kMuchLonger = 2, kSlack = 0.05;
  const VekSurface* shape = surface.GetBasicSurface();
  if (shape->IsATypeOf(VekProcOffsetSurface::kType))
    shape = static_cast<const VekProcOffsetSurface*>(shape)->GetReferenceSurface();
  if (!shape->IsATypeOf(VekTabulatedCylinder::kType) || box.IsEmpty()) return limits;
  double low[2], high[2], sides[6];
  limits.GetExtremities(low[0], low[1], high[0], high[1]), box.GetLimits(sides);
  const double reach = std::hypot(sides[1] - sides[0], sides[3] - sides[2], sides[5] - sides[4]);
  if (!(high[1] - low[1] > kMuchLonger * reach)) return limits;
  // How far the profile reaches along the direction, at some height.
  const double slack = kSlack * reach, from = std::clamp(0., low[1], high[1] - slack), to = from + slack;
  VekMathVector along;
  VekMathBox strip;
  static_cast<const VekTabulatedCylinder*>(shape)->GetDirection(along);
  shape->GetBoundingBox(VekSurLimits(low[0], from, high[0], to, shape->GetParamReference()), strip);
  const auto getRange = [&along](const VekMathBox& around, double& least, double& most) {
    double c[6];
    around.GetLimits(c);
    least = most = 0;
    for (int k = 0; k < 3; ++k) {
      least += std::min(along[k] * c[2 * k], along[k] * c[2 * k + 1]);
      most += std::max(along[k] * c[2 * k], along[k] * c[2 * k + 1]);
    }
  };
  double wanted[2], there[2];
  getRange(box, wanted[0], wanted[1]), getRange(strip, there[0], there[1]);
  const double first = std::max(low[1], from + wanted[0] - there[1] - slack),
               last = std::min(high[1], to + wanted[1] - there[0] + slack);
  if (!(first < last)) return limits;
  return VekSurLimits(low[0], first, high[0], last, surface.GetParamReference());
}

VekSurLimits VekGetPartNearApex(const VekCone& cone, const VekSurLimits& limits, const VekMathBox& box, double factor) {
  constexpr double kMuchLonger = 100, kSlack = 1.01;
  VekMathPoint apex;
  cone.GetApex(apex);
  double sides[6], square = 0;
  box.GetLimits(sides);
  for (int k = 0; k < 3; ++k) {
    const double away = std::max(std::fabs(sides[2 * k] - apex[k]), std::fabs(sides[2 * k + 1] - apex[k]));
    square += away * away;
  }
  const double reach = kSlack * factor * std::sqrt(square) + cone.GetToleranceObject().Resolution();
  double low[2], high[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  const double from = std::max(low[1], cone.GetApexParam() - reach),
               to = std::min(high[1], cone.GetApexParam() + reach);
  if (!(from < to && kMuchLonger * (to - from) < high[1] - low[1])) return limits;
  return VekSurLimits(low[0], from, high[0], to, cone.GetParamReference());
}
