/*
 * Shrinks a box of one curve parameter and two surface parameters by cutting slices off its ends.
 * A slice goes when sampled places of the curve lie too far from a ball or box around the surface
 * cell. The curve's samples and the cell's measure are renewed after each cut, so later tests get
 * sharper. Measured cells stay in a map that several searches may share.
 */
#include "VekFindNear.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "VekBallCell.h"
#include "VekBlendSide.h"

namespace {

// Places of a curve, which leaves its chords by no more than their length.
struct CurvePart {
  std::vector<VekMathVector> places;
  double longest = 0;  // chord
  CurvePart(const VekBlendSide& curve, const VekMathInterval& range) {
    constexpr int kSteps = 32;
    for (int k = 0; k <= kSteps; ++k) {
      const double t = std::lerp(range.GetMin(), range.GetMax(), double(k) / kSteps);
      places.push_back(curve.EvalPoint(&t));
      if (k > 0) longest = std::max(longest, (places[size_t(k)] - places[size_t(k) - 1]).Norm());
    }
  }
};

// The key is the exact ends of both parameters, so a cell is found again when the same cuts recur.
// References into a std::map outlast later insertions, which lets the caller keep a pointer to its
// current cell.
const VekBallCell& Measure(const VekBlendSide& surface, const VekMathIntervalND& domain, VekKnownCells& known) {
  const auto [place, isNew] =
      known.try_emplace({domain.GetMin(1), domain.GetMax(1), domain.GetMin(2), domain.GetMax(2)});
  VekBallCell& cell = place->second;
  if (!isNew) return cell;
  for (int k = 0; k < 2; ++k) cell.low[k] = domain.GetMin(k + 1), cell.high[k] = domain.GetMax(k + 1);
  cell.Measure(surface, 0, true, 0);
  return cell;
}

// The distance to the sphere or the box around the cell: the same wherever the part stands.
double MeasureGap(const VekMathVector& place, const VekBallCell& cell) {
  // Negative inside the sphere, whereas the box below gives zero inside.
  if (!cell.hasBox) return (place - cell.middle).Norm() - cell.reach;
  double square = 0;
  for (int k = 0; k < 3; ++k)
    square += std::pow(std::max(0.0, std::fabs((place - cell.box) * cell.axes[k]) - cell.half[k]), 2);
  return std::sqrt(square);
}

}  // namespace

bool VekFindNear(const VekBlendSide& curve, const VekBlendSide& surface, double distance, VekMathIntervalND& domain,
                 VekKnownCells& known) {
  constexpr double kLargestPart = 0.25, kLeastPart = 0.05;  // of what is left of an unknown that is cut off at once
  constexpr int kMostRounds = 200;
  const auto areFar = [&](const CurvePart& part, const VekBallCell& cell) {
    // The longest chord makes up for what the curve does between its samples: with distance 2 and
    // chords up to 0.5, each sample must be more than 2.5 away.
    return std::all_of(part.places.begin(), part.places.end(),
                       [&](const VekMathVector& place) { return MeasureGap(place, cell) > distance + part.longest; });
  };
  CurvePart edge(curve, domain.GetInterval(0));
  const VekBallCell* face = &Measure(surface, domain, known);
  if (areFar(edge, *face)) return false;
  double share = kLargestPart;
  // The share runs through 0.25, 0.125 and 0.0625; the next half is below the least part and ends
  // the loop.
  for (int round = 0; share > kLeastPart && round < kMostRounds; ++round) {
    bool isNarrower = false;
    for (int k = 0; k < 3; ++k)
      for (const bool atEnd : {false, true}) {
        // Read anew for each end, since the first cut may have moved one: [0, 8] may become [2,
        // 8], and then the upper slice begins at 6.5.
        const double low = domain.GetMin(k), high = domain.GetMax(k),
                     cut = atEnd ? high - share * (high - low) : low + share * (high - low);
        VekMathIntervalND part = domain;
        part.SetInterval(k, atEnd ? VekMathInterval(cut, high) : VekMathInterval(low, cut));
        // An unknown pinned to one value has no length and is left as it is.
        if (!(low < high) || !(k == 0 ? areFar(CurvePart(curve, part.GetInterval(0)), *face)
                                      : areFar(edge, Measure(surface, part, known))))
          continue;
        domain.SetInterval(k, atEnd ? VekMathInterval(low, cut) : VekMathInterval(cut, high));
        if (k == 0)
          edge = CurvePart(curve, domain.GetInterval(0));
        else
          face = &Measure(surface, domain, known);
        isNarrower = true;
      }
    if (!isNarrower) share /= 2;
  }
  // Reached after the last round too: the domain may then be wider than need be, but what was cut
  // off was far.
  return true;
}

bool VekFindNear(const VekBlendSide& curve, const VekBlendSide& surface, double distance, VekMathIntervalND& domain) {
  VekKnownCells known;
  return VekFindNear(curve, surface, distance, domain, known);
}
