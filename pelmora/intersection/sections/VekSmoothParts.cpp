/*
 * Cuts the domain of one surface of a pair into rectangles along lines where it leaps, shrinks to
 * a pole or is torn, and leaves out folds at its ends. A Finder does this for one parameter at a
 * time, and VekFindSmoothParts combines the ranges of both. An empty result means that the domain
 * can stay whole.
 */
#include "VekSmoothParts.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>

#include "VekBisect.h"
#include "VekFormulaBreaks.h"
#include "VekProcOffsetSurface.h"
#include "VekSurLimits.h"
#include "VekSurSurPair.h"

using Range = std::array<double, 2>;

namespace {

class Finder {
 public:
  Finder(const VekSurSurPair& pair, int side, int d)
      : pair_(pair),
        surface_(*pair.surface[side]),
        offset_(dynamic_cast<const VekProcOffsetSurface*>(surface_.GetBasicSurface())),
        side_(side),
        d_(d),
        low_(pair.domain.GetMin(2 * side + d)),
        high_(pair.domain.GetMax(2 * side + d)) {}

  std::vector<Range> Run() const {
    const int k = 2 * side_ + d_;
    std::vector<double> tears;
    for (const VekCrease& leap : pair_.leaps)
      if (leap.k == k && leap.value > low_ && leap.value < high_) tears.push_back(leap.value);
    for (const VekCrease& crease : pair_.creases)
      if (crease.k == k && pair_.IsPole(k, crease.value)) tears.push_back(crease.value);
    // Breaks are tested for tears only on offsets and on surfaces whose patches need not join.
    if (offset_ || surface_.GetContinuityAcrossPatches() < 0)
      std::ranges::copy_if(VekFindFormulaBreaks(surface_, d_, low_, high_), std::back_inserter(tears),
                           [&](double line) { return IsTorn(line); });
    // A line may be found in several ways. Taken twice, it would leave a part that ends just
    // before it begins.
    std::ranges::sort(tears);
    tears.erase(std::ranges::unique(tears).begin(), tears.end());
    std::vector<Range> parts = {{LeaveFoldOut(low_, high_), LeaveFoldOut(high_, low_)}};
    for (const double tear : tears) {
      const double end = parts.back()[1];
      parts.back()[1] = std::nextafter(tear, low_);  // a line belongs to what begins there
      parts.push_back({tear, end});
    }
    return parts;
  }

 private:
  VekMathPoint Eval(const VekSurface& surface, double at, double share) const {
    const int across = 2 * side_ + 1 - d_;
    const double other = std::lerp(pair_.domain.GetMin(across), pair_.domain.GetMax(across), share);
    return surface.EvalPoint(d_ == 0 ? surface.CreateParam(at, other) : surface.CreateParam(other, at));
  }

  // The way between two places of a line.
  VekMathVector GetAcross(const VekSurface& surface, double line) const {
    // The places are half the range apart: opposite each other on a circle passed evenly once,
    // where the two ends would coincide.
    return Eval(surface, line, 0.7) - Eval(surface, line, 0.2);
  }

  // Where the base shrinks to a point its normal may vary along the line, so the offset there can
  // be wider than a point.
  bool IsPoleOfBase(double line) const {
    return offset_ && GetAcross(*offset_->GetReferenceSurface(), line).Norm() <= pair_.resolution;
  }

  bool IsTorn(double line) const {
    if (surface_.GetContinuityAcrossPatches() >= 0 && !IsPoleOfBase(line)) return false;
    // It may be torn along some patches alone.
    const VekMathInterval& others = pair_.domain.GetInterval(2 * side_ + 1 - d_);
    std::vector<double> sides = VekFindFormulaBreaks(surface_, 1 - d_, others.GetMin(), others.GetMax());
    sides.push_back(others.GetMax());
    for (double from = others.GetMin(); const double to : sides) {
      for (const double share : {0.07, 0.89}) {  // it is widest at one of the ends
        // Eval expects a share of the whole range, not of the patch.
        const double other = (std::lerp(from, to, share) - others.GetMin()) / others.Length();
        // The nearest number below the line still belongs to the patch before it, so a gap between
        // both points is a tear and not a step along the surface.
        const VekMathPoint before = Eval(surface_, std::nextafter(line, low_), other);
        if (before.DistanceTo(Eval(surface_, line, other)) > pair_.resolution) return true;
      }
      from = to;
    }
    return false;
  }

  // Returns where a fold at this end begins; the end where there is none.
  double LeaveFoldOut(double end, double opposite) const {
    constexpr double kRound = 0.1, kLargest = 30, kBeside = 0.02;  // in resolutions; of the surface
    if (!IsPoleOfBase(end)) return end;
    const VekMathVector across = GetAcross(surface_, end);
    // Up to a tenth of a resolution there is nothing to fold, and beyond 30 the width is not taken
    // for a fold.
    if (across.Norm() <= kRound * pair_.resolution || across.Norm() > kLargest * pair_.resolution) return end;
    // Within a fold the way across points as it does at the end, and it turns round where the fold
    // is left. That place is sought in the first fiftieth of the range: from 0 to 10, up to 0.2.
    // If the way has not turned by then, the end stays.
    const auto isFolded = [&](double at) { return GetAcross(surface_, at) * across > 0; };
    const double beside = std::lerp(end, opposite, kBeside);
    return isFolded(beside) ? end : VekBisect<50>(end, beside, isFolded).outside;
  }

  const VekSurSurPair& pair_;
  const VekSurface& surface_;
  const VekProcOffsetSurface* const offset_;
  const int side_, d_;
  const double low_, high_;
};

}  // namespace

std::vector<VekSurLimits> VekFindSmoothParts(const VekSurSurPair& pair, int side) {
  const std::vector<Range> us = Finder(pair, side, 0).Run(), vs = Finder(pair, side, 1).Run();
  const VekMathInterval &u = pair.domain.GetInterval(2 * side), &v = pair.domain.GetInterval(2 * side + 1);
  std::vector<VekSurLimits> parts;
  // The ends are compared exactly, so a single part that lost a fold is still returned.
  if (us == std::vector<Range>{{u.GetMin(), u.GetMax()}} && vs == std::vector<Range>{{v.GetMin(), v.GetMax()}})
    return parts;
  // Cuts run through the whole domain: two ranges of u and three of v give six parts.
  for (const auto& [lowU, highU] : us)
    for (const auto& [lowV, highV] : vs) parts.emplace_back(lowU, lowV, highU, highV, pair.limits[side].GetReference());
  return parts;
}
