#include <algorithm>
#include <cmath>

#include "VekCurve.h"
#include "VekMathInterruption.h"
#include "VekProjectionStarts.h"

namespace {

constexpr VekProjectionPlace kNowhere{{HUGE_VAL, HUGE_VAL, HUGE_VAL}};

}  // namespace

// Where feet have a closed form, only the curve is halved, for each branch of feet, until all feet of a piece lie
// within the limits, or all outside.
void VekProjectionStarts::SearchAlongCurve(const VekClosedFeet& feet) {
  constexpr int kEach = 32;  // of the pieces that lie along a border: a start for each would be many
  enum class Side { kOutside, kInside, kAlong, kOpen };
  // Compares an unknown with its limits. A periodic one moves to its nearest copy.
  const auto locate = [&](int k, double& value, double spread) {
    const double low = pair_.domain.GetMin(k), high = pair_.domain.GetMax(k), period = feet.GetPeriod(k);
    if (!std::isfinite(spread)) return Side::kOpen;
    if (period > 0) value -= period * std::round((value - 0.5 * (low + high)) / period);
    if (value - spread >= low && value + spread <= high) return Side::kInside;
    const double slack = 0.5 * (high < pair_.wide.GetMax(k) ? pair_.wide.GetMax(k) - high : 0),
                 slackBelow = 0.5 * (low > pair_.wide.GetMin(k) ? low - pair_.wide.GetMin(k) : 0);
    bool isNear = false;
    for (const double shift : {0., period, -period})
      isNear = isNear || (value + shift + spread >= low - slackBelow && value + shift - spread <= high + slack);
    if (!isNear) return Side::kOutside;
    const double most = 0.25 * pair_.resolution / pair_.speed[k];
    return spread <= most && (std::fabs(value - low) <= slackBelow || std::fabs(value - high) <= slack) ? Side::kAlong
                                                                                                        : Side::kOpen;
  };
  std::vector<int> waiting;
  for (int branch = 0; branch < feet.GetNumberOfBranches(); ++branch) {
    int along = 0;
    Side formerSides[2] = {Side::kOpen, Side::kOpen};
    VekProjectionPlace former = kNowhere;
    waiting.assign(1, VekCurvePieces::kAll);
    while (!waiting.empty()) {
      VekMathInterruption::Check();
      const int index = waiting.back();
      waiting.pop_back();
      if (index >= 0) {
        const VekCurvePieces::Cell& piece = curvePieces_.GetCell(index);
        const VekClosedFeet::Feet all = feet.Find(branch, piece);
        if (all.away <= pair_.onAxis) continue;
        VekProjectionPlace place{{all.uv[0], all.uv[1], pair_.curve->CreateParam(piece.middle, piece.arc).GetParam()}};
        const Side sides[2] = {locate(0, place.x[0], all.spread[0]), locate(1, place.x[1], all.spread[1])};
        const auto is = [&](Side side) { return sides[0] == side || sides[1] == side; };
        if (is(Side::kOutside)) continue;
        const auto isAnywhere = [&](int k) {
          return !(all.spread[k] < (feet.GetPeriod(k) > 0 ? 0.5 * feet.GetPeriod(k) : HUGE_VAL));
        };
        const double size = piece.a.Norm() + piece.b.Norm() + piece.d.Norm() + piece.rest;
        if (!is(Side::kOpen) || size <= kSmall * pair_.resolution) {
          if (isAnywhere(0) || isAnywhere(1)) continue;  // the many feet of one place
          // A run of pieces along a border ends where the other unknown comes to its limits or leaps over a seam.
          const auto leaps = [&](int k) {
            return !(std::fabs(place.x[k] - former.x[k]) <
                     (feet.GetPeriod(k) > 0 ? 0.5 * feet.GetPeriod(k) : HUGE_VAL));
          };
          const bool isRun = std::equal(sides, sides + 2, formerSides);
          along = isRun && is(Side::kAlong) && !is(Side::kOpen) && !leaps(0) && !leaps(1) ? along + 1 : 0;
          std::copy_n(sides, 2, formerSides);
          former = is(Side::kOpen) ? kNowhere : place;
          if (along % kEach == 0 && !AddKnownPlace(place, feet)) along = kEach - 1;  // the next one may be nearer
          continue;
        }
      }
      int parts[2];
      const int count = curvePieces_.Split(index, parts);
      for (int k = count - 1; k >= 0; --k) waiting.push_back(parts[k]);
    }
  }
}

// Returns whether it is within the resolution of the surface.
bool VekProjectionStarts::AddKnownPlace(const VekProjectionPlace& place, const VekClosedFeet& feet) {
  VekProjectionPlace inside = place;
  for (int k = 0; k < 3; ++k) inside.x[k] = std::clamp(place.x[k], pair_.domain.GetMin(k), pair_.domain.GetMax(k));
  constexpr double kRounding = 1e-3;  // resolutions
  if (pair_.GetLengthOnSurface(place.x, inside.x) <= kRounding * pair_.resolution) {
    if (!pair_.IsFoot(inside.x)) return true;
    places.push_back(inside);
    for (int k = 0; k < 2; ++k) {  // what lies on a seam has a place on either side
      for (const double turn : {feet.GetPeriod(k), -feet.GetPeriod(k)}) {
        VekProjectionPlace turned = inside, twin = inside;
        turned.x[k] += turn;
        twin.x[k] = std::clamp(turned.x[k], pair_.domain.GetMin(k), pair_.domain.GetMax(k));
        if (turn != 0 && pair_.GetLengthOnSurface(turned.x, twin.x) <= kRounding * pair_.resolution &&
            pair_.IsFoot(twin.x))
          places.push_back(twin);
      }
    }
  } else if (pair_.GetOvershoot(place.x) <= pair_.resolution) {
    beside.push_back(place);
  } else {
    return false;
  }
  return true;
}
