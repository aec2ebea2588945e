/*
 * Tells whether places, or whole other tracks, lie on a known track. GetBoxes puts a widened box
 * around each chord, and Holds makes the exact test just for chords whose box has the place in it.
 * Covers asks Holds for the points of another track, and for places between them when the points
 * are few.
 */
#include "VekKnownTrack.h"

#include <algorithm>

#include "VekHoldsBetween.h"

std::vector<VekKnownTrack::Box> VekKnownTrack::GetBoxes(const VekReflectPlane& plane, const Track& track) {
  constexpr double kForRounding = 1.1;
  std::vector<Box> boxes;
  // Box i belongs to the chord from point i to i + 1, an index that Holds relies on. Fewer than
  // two points give no box.
  for (int i = 0; i + 1 < track.GetNumberOfPoints(); ++i) {
    const double *const a = track[i], *const b = track[i + 1], reach = kForRounding * plane.GetReach(a, b);
    Box& box = boxes.emplace_back();
    for (int k = 0; k < 2; ++k) {
      // The reach is a length, and the speed turns it into a parameter: 0.2 at speed 10 widens the
      // box by 0.02.
      box.low[k] = std::min(a[k], b[k]) - reach / plane.speed[k];
      box.high[k] = std::max(a[k], b[k]) + reach / plane.speed[k];
    }
  }
  return boxes;
}

bool VekKnownTrack::Holds(const double* x, bool orOnArc) const {
  bool isOnTrack = false;
  chords_.VisitWhere(
      [&](const Box& box) {
        // Once a chord has been found, the remaining boxes are turned down, which ends the visit
        // early.
        return !isOnTrack && x[0] >= box.low[0] && x[0] <= box.high[0] && x[1] >= box.low[1] && x[1] <= box.high[1];
      },
      [&](size_t i) {
        const int at = static_cast<int>(i);
        isOnTrack = plane_.IsBetween(track_[at], track_[at + 1], x) || (orOnArc && plane_.IsOnArc(track_, at, x));
      });
  return isOnTrack;
}

bool VekKnownTrack::Covers(const Track& other) const {
  constexpr int kFew = 5;  // more of them tell enough
  const int n = other.GetNumberOfPoints();
  for (int i = 0; i < n; ++i) {
    const auto isHeldBefore = [&](double share) {
      double x[2];
      // Where no place can be solved between the two points, nothing speaks against the track, and
      // the share counts as held.
      return !plane_.SolveBetween(other[i - 1], other[i], share, x) || Holds(x, true);
    };
    if (!Holds(other[i], true) || (i > 0 && n < kFew && !VekHoldsBetween(isHeldBefore))) return false;
  }
  return true;
}

VekMathBox VekKnownTrack::GetBox() const {
  VekMathBox box;
  for (size_t i = 0; i < chords_.GetSize(); ++i)
    for (const double* corner : {chords_[i].low, chords_[i].high}) box.AddInside({corner[0], corner[1], 0});
  return box;
}
