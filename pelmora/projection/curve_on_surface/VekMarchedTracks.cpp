/*
 * Keeps the branches marched so far and tells whether a place lies on one of them. Add cuts a
 * track into short chains and stores a widened box for each; Hold uses the boxes to find
 * candidates and leaves the decision to the smooth part and the exact test on the track.
 */
#include "VekMarchedTracks.h"

#include <algorithm>
#include <utility>

void VekMarchedTracks::Add(VekProjectionTrack marched) {
  constexpr int kLength = 12;
  const VekMathSetOfPointsNDWithVectors& track = *marched;
  const int last = track.GetNumberOfPoints() - 1;
  double middle[3];
  // Taken inside the first segment, as its ends may lie on a crease. A track therefore needs two
  // points.
  for (int k = 0; k < 3; ++k) middle[k] = 0.5 * (track[0][k] + track[1][k]);
  parts_.push_back(pair_.GetSmoothPart(middle));
  // Neighbouring chains share a point, so no segment is lost: 30 points give 0 to 12, 12 to 24 and
  // 24 to 29.
  for (int first = 0; first < last; first += kLength) {
    const Chain chain{tracks_.size(), first, std::min(first + kLength, last)};
    double longest = 0, low[3], high[3];
    std::copy_n(track[first], 3, low), std::copy_n(track[first], 3, high);
    for (int i = first + 1; i <= chain.last; ++i) {
      for (int k = 0; k < 3; ++k) low[k] = std::min(low[k], track[i][k]), high[k] = std::max(high[k], track[i][k]);
      longest = std::max(
          {longest, pair_.GetLengthOnSurface(track[i - 1], track[i]), pair_.GetLengthOnCurve(track[i - 1], track[i])});
    }
    for (int k = 0; k < 3; ++k) {
      const double beside = (longest + pair_.resolution) / pair_.speed[k];  // more than any arc bulges
      low[k] -= beside, high[k] += beside;
    }
    chains_.push_back(chain);
    boxes_.Add(VekMathBox(VekMathPoint(low), VekMathPoint(high)));
  }
  tracks_.push_back(std::move(marched));
}

bool VekMarchedTracks::Hold(const double* x) const {
  return boxes_.FindNear(VekMathPoint(x), 0, [&](int i) {
    const auto& [track, first, last] = chains_[static_cast<size_t>(i)];
    return parts_[track].ContainsPoint(x) && pair_.IsOnTrack(*tracks_[track], first, last, x);
  });
}
