#include "VekNearestFeet.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <numeric>
#include <vector>

#include "VekCurve.h"
#include "VekGeoFactory.h"
#include "VekMathBox.h"
#include "VekProjectionPair.h"
#include "VekSurface.h"
#include "pelmora/distance/VekDistanceMinPtSur.h"
#include "pelmora/factories/DistanceFactories.h"

namespace {

class NearestFeet {
 public:
  explicit NearestFeet(const VekProjectionPair& pair) : pair_(pair) {
    constexpr double kStrip = 1e-3;  // of the width: more than the border only makes the answer more careful
    double low[2], high[2];
    pair.onSurface.GetExtremities(low[0], low[1], high[0], high[1]);
    for (const int k : {0, 1})
      for (const bool isHigh : {false, true}) {
        if (pair.features.GoesOn(k, isHigh)) continue;
        double ends[2][2] = {{low[0], low[1]}, {high[0], high[1]}};
        ends[isHigh ? 0 : 1][k] = std::lerp(low[k], high[k], isHigh ? 1 - kStrip : kStrip);
        borders_.push_back(
            {{ends[0][0], ends[0][1], ends[1][0], ends[1][1], pair.surface->GetParamReference()}, {}, -1});
      }
  }

  // Infinite when a nearest place may lie on a border. A ball holds the curve between both parameters.
  double Bound(double low, double high, int halvings) {
    const VekMathBox box = pair_.curve->GetBoundingBox(VekCrvLimits(low, high, pair_.curve->GetParamReference()));
    double ends[6];
    box.GetLimits(ends);
    const VekMathPoint middle(std::midpoint(ends[0], ends[1]), std::midpoint(ends[2], ends[3]),
                              std::midpoint(ends[4], ends[5]));
    const double radius = 0.5 * VekMathVector(ends[1] - ends[0], ends[3] - ends[2], ends[5] - ends[4]).Norm(),
                 distance = Measure(middle, pair_.onSurface);
    if (distance < 0) return HUGE_VAL;
    const double reach = distance + 2 * radius;
    const auto isBeyond = [&](Border& border) { return IsBeyond(border, middle, reach); };
    if ((halvings <= 0 || radius <= 0.5 * distance) && std::all_of(borders_.begin(), borders_.end(), isBeyond))
      return distance + radius;
    constexpr int kMoreBesideBorders = 3;  // halvings: shorter pieces stay clear of a border that is near
    if (halvings <= -kMoreBesideBorders) return HUGE_VAL;
    const double half = std::midpoint(low, high), first = Bound(low, half, halvings - 1);
    return first == HUGE_VAL ? first : std::max(first, Bound(half, high, halvings - 1));
  }

 private:
  struct Border {
    VekSurLimits strip;
    VekMathPoint from;  // where its distance was measured last; a place near by is about as far away
    double distance;
  };

  bool IsBeyond(Border& border, const VekMathPoint& point, double reach) const {
    if (border.distance - border.from.DistanceTo(point) > reach) return true;
    border.from = point, border.distance = Measure(point, border.strip);
    return border.distance > reach;
  }

  double Measure(const VekMathPoint& point, const VekSurLimits& limits) const {
    const std::unique_ptr<VekDistanceMinPtSur> nearest(VekCreateDistanceMinLim(
        pair_.factory, pair_.configuration.Get(), point, pair_.surface, &limits, 1, VekSkillRunNow));
    return nearest->GetDistance();
  }

  const VekProjectionPair& pair_;
  std::vector<Border> borders_;
};

}  // namespace

double VekBoundNearestFeet(const VekProjectionPair& pair) {
  constexpr double kManyPatches = 1e4;  // fewer are searched sooner than bounded
  int nU, nV;
  pair.surface->GetNumberOfPatches(nU, nV);
  const double patches = double(nU) * nV;
  if (pair.direction || patches < kManyPatches || !pair.features.FindCreases().empty()) return -1;
  // The curve passes over about as many patches as the surface has in a row: a part for some of them is enough.
  const int halvings = static_cast<int>(0.5 * std::log2(patches)) - 1;
  const double most = NearestFeet(pair).Bound(pair.onCurve.GetLowParam(), pair.onCurve.GetHighParam(), halvings);
  return most == HUGE_VAL ? -1 : most;
}
