/*
 * Splits the range of t at the places FindCuts reports, tests the middle of each interval and
 * joins neighbouring inside intervals into stretches. Single cuts that lie inside, yet in no
 * stretch, become touches. What lies only in the wider neighbourhood, or goes on past an end that
 * no stretch reaches, just sets hasNeighbour.
 */
#include "VekPlaneSection.h"

#include <algorithm>

bool VekPlaneSection::IsInside(double t, const Bounds& bounds, const double margin[3]) const {
  double values[3];
  Eval(t, values, nullptr);
  // The negated form also puts a NaN value outside.
  for (int k = 0; k < 3; ++k)
    if (!(values[k] >= bounds.low[k] - margin[k] && values[k] <= bounds.high[k] + margin[k])) return false;
  return true;
}

VekPlaneSection::Parts VekPlaneSection::FindParts(double low, double high, const Bounds& bounds) const {
  const double first = low - bounds.neighbourhoodOfEnds, last = high + bounds.neighbourhoodOfEnds;
  std::vector<double> cuts = {first, low, high, last};
  FindCuts(first, last, bounds, cuts);
  std::ranges::sort(cuts);
  Parts parts;
  std::vector<double> beyond;  // middles of the intervals outside the ends
  for (size_t i = 0; i + 1 < cuts.size(); ++i) {
    // Coinciding cuts give empty intervals. With low 0, high 10, neighbourhoodOfEnds 1 and a cut
    // at 4, the middles are -0.5, 2, 7 and 10.5, of which the first and last are beyond.
    if (!(cuts[i] < cuts[i + 1])) continue;
    const double middle = 0.5 * (cuts[i] + cuts[i + 1]);
    if (cuts[i] < low || cuts[i + 1] > high) {
      beyond.push_back(middle);
    } else if (!IsInside(middle, bounds, bounds.margin)) {
      parts.hasNeighbour |= IsInside(middle, bounds, bounds.neighbourhood);
    } else if (!parts.stretches.empty() && parts.stretches.back().end == cuts[i]) {
      parts.stretches.back().end = cuts[i + 1];
    } else {
      parts.stretches.push_back({cuts[i], cuts[i + 1]});
    }
  }
  for (const double t : beyond) {
    const bool goesOn = !parts.stretches.empty() &&
                        (t < low ? parts.stretches.front().start == low : parts.stretches.back().end == high);
    parts.hasNeighbour |= !goesOn && IsInside(t, bounds, bounds.margin);
  }
  for (const double cut : cuts) {
    if (cut < low || cut > high) continue;
    // The cuts ascend, so comparing with the last touch is enough to drop repeated roots.
    const double same = 1e-12 * (high - low);
    const bool isKnown =
        std::ranges::any_of(parts.stretches,
                            [&](const Stretch& s) { return cut >= s.start - same && cut <= s.end + same; }) ||
        (!parts.touches.empty() && cut - parts.touches.back() <= same);
    if (isKnown) continue;
    if (IsInside(cut, bounds, bounds.margin))
      parts.touches.push_back(cut);
    else
      parts.hasNeighbour |= IsInside(cut, bounds, bounds.neighbourhood);
  }
  return parts;
}
