// Stretches of tracks whose feet others have, too.

#include <algorithm>
#include <cmath>
#include <numeric>

#include "VekBisect.h"
#include "VekHoldsBetween.h"
#include "VekProjectionTracks.h"
#include "VekTracksByFeet.h"

static constexpr double kShort = 100;  // resolutions: images that cross may be one for so long

// The part of a track, or null, that a longer one does not have, too. Where branches cross, marches may go on in one
// branch from two others.
static VekProjectionTrack CutRepeatedEnd(const VekProjectionPair& pair, VekProjectionTrack track,
                                         const VekProjectionTrack& longer) {
  constexpr double kJoint = 10, kApart = 10;  // resolutions
  constexpr int kSteps = 32;
  const int n = track->GetNumberOfPoints();
  const double ends[2] = {(*track)[0][2], (*track)[n - 1][2]};
  const double low = std::max(ends[0], (*longer)[0][2]),
               high = std::min(ends[1], (*longer)[longer->GetNumberOfPoints() - 1][2]);
  const auto isLong = [&](double from, double to) {
    return std::fabs(to - from) * pair.speed[2] > kShort * pair.resolution;
  };
  const auto isShared = [&](double w) {
    double x[3], y[3];
    return VekEvalTrack(pair, *track, w, x) && VekEvalTrack(pair, *longer, w, y) &&
           pair.EvalFoot(x).DistanceTo(pair.EvalFoot(y)) <= pair.resolution;
  };
  // Tracks that go on in each other may have less in common.
  const bool isJoint = (low == ends[0]) != (high == ends[1]) && (high - low) * pair.speed[2] > kJoint * pair.resolution;
  if (high <= low || (!isLong(low, high) && !isJoint)) return track;
  // A short way of its own may lie between all places that are compared.
  const auto findApart = [&](bool isEnd) {
    for (int i = 1; i + 1 < n; ++i) {
      const double* const x = (*track)[isEnd ? n - 1 - i : i];
      double y[3];
      if (x[2] > low && x[2] < high && VekEvalTrack(pair, *longer, x[2], y) &&
          pair.EvalFoot(x).DistanceTo(pair.EvalFoot(y)) > kApart * pair.resolution)
        return x[2];
    }
    return isEnd ? low : high;
  };
  double own[2] = {ends[0], ends[1]};
  for (const bool isEnd : {false, true}) {
    const double from = isEnd ? high : low, to = isEnd ? low : high;
    if (std::fabs(from - ends[isEnd]) * pair.speed[2] > pair.resolution) continue;
    if (VekHoldsBetween([&](double share) { return isShared(std::lerp(from, to, share)); }) && findApart(isEnd) == to) {
      if (std::fabs(to - ends[!isEnd]) * pair.speed[2] <= pair.resolution) return track;  // all of it
      own[isEnd] = to;
      break;
    }
    const auto getPlace = [&](double step) { return std::lerp(from, to, step / kSteps); };
    int step = 1;  // just at an end where they turn back, feet are far apart
    while (step <= kSteps && isShared(getPlace(step))) ++step;
    if (step == 1) continue;
    const double apart = findApart(isEnd);
    if (step > kSteps && apart == to) continue;
    const double steps = std::min<double>(step, (apart - from) / (to - from) * kSteps);
    const double last = VekBisect(getPlace(std::ceil(steps) - 1), getPlace(steps), isShared).inside;
    if (isLong(from, last)) own[isEnd] = last;
  }
  return std::equal(own, own + 2, ends) ? std::move(track) : VekCutTrack(pair, track, own[0], own[1]);
}

// The same for all longer ones. Only those that pass through an end of the track can have a part of it.
static bool CutRepeatedEnds(const VekProjectionPair& pair, VekProjectionTrack& track,
                            const std::vector<VekProjectionTrack>& longer, const VekTracksByFeet& byFeet) {
  bool isCut = false;
  for (size_t from = 0; track;) {
    std::vector<size_t> near = byFeet.FindAround((*track)[0]);
    for (const size_t i : byFeet.FindAround((*track)[track->GetNumberOfPoints() - 1])) near.push_back(i);
    std::sort(near.begin(), near.end());
    const VekMathSetOfPointsNDWithVectors* const whole = track.get();
    for (auto next = std::lower_bound(near.begin(), near.end(), from); track.get() == whole; ++next) {
      if (next == near.end()) return isCut;
      track = CutRepeatedEnd(pair, std::move(track), longer[*next]);
      from = *next + 1;
    }
    isCut = true;
  }
  return isCut;
}

// Takes off what lies behind a long stretch inside a track that others have, too, and returns it. Null where there is
// none: images that cross at a small angle are apart by more than rounding soon.
static VekProjectionTrack SplitAtRepeated(const VekProjectionPair& pair, VekProjectionTrack& track,
                                          const VekTracksByFeet& known) {
  constexpr double kSame = 0.01;  // resolutions
  const int n = track->GetNumberOfPoints();
  const auto isKnown = [&](const double* x) { return known.HaveFoot(x, kSame * pair.resolution); };
  const auto isKnownAt = [&](double w) {
    double x[3];
    return VekEvalTrack(pair, *track, w, x) && isKnown(x);
  };
  for (int i = 1, own = 0; i < n; ++i) {  // `own`: the last place that no other track has
    const double *const first = (*track)[std::min(own + 1, n - 1)], *const last = (*track)[i - 1];
    if (isKnown((*track)[i])) continue;
    const int before = std::exchange(own, i);
    if ((last[2] - first[2]) * pair.speed[2] <= kShort * pair.resolution || isKnown((*track)[before]) ||
        !isKnownAt(std::midpoint(first[2], last[2])))
      continue;
    const double low = VekBisect(first[2], (*track)[before][2], isKnownAt).inside,
                 high = VekBisect(last[2], (*track)[i][2], isKnownAt).inside;
    VekProjectionTrack rest = VekCutTrack(pair, track, high, (*track)[n - 1][2]);
    VekProjectionTrack start = VekCutTrack(pair, track, (*track)[0][2], low);
    if (!rest || !start) return nullptr;
    track = std::move(start);
    return rest;
  }
  return nullptr;
}

// Returns whether a track has become shorter: then another one may have what is left of it.
static bool DropRepeated(const VekProjectionPair& pair, std::vector<VekProjectionTrack>& tracks) {
  const auto getLength = [](const VekProjectionTrack& track) {
    return (*track)[track->GetNumberOfPoints() - 1][2] - (*track)[0][2];
  };
  std::stable_sort(tracks.begin(), tracks.end(), [&](const VekProjectionTrack& a, const VekProjectionTrack& b) {
    return getLength(a) > getLength(b);
  });
  std::vector<VekProjectionTrack> kept, rests;
  VekTracksByFeet known(pair);
  bool isCut = false;
  for (VekProjectionTrack& track : tracks) {
    isCut = CutRepeatedEnds(pair, track, kept, known) || isCut;
    if (!track) continue;
    if (VekProjectionTrack rest = SplitAtRepeated(pair, track, known)) rests.push_back(std::move(rest));
    int repeated = 0, lost = 0;
    for (const double share : kVekShares) {
      double x[3];
      if (!VekEvalTrack(pair, *track, (*track)[0][2] + share * getLength(track), x))
        ++lost;
      else if (known.HaveFoot(x, pair.resolution))
        ++repeated;
      else
        break;
    }
    // Beside the tip of a cone a march may leave its branch at once, for places that are hardly apart from it.
    const bool isStray = repeated > 0 && getLength(track) * pair.speed[2] <= kShort * pair.resolution;
    if (repeated + lost == static_cast<int>(std::size(kVekShares)) && (lost == 0 || isStray)) continue;
    known.Add(*track);
    kept.push_back(std::move(track));
  }
  tracks = std::move(kept);
  for (VekProjectionTrack& rest : rests) tracks.push_back(std::move(rest));
  return isCut || !rests.empty();
}

void VekDropRepeatedTracks(const VekProjectionPair& pair, std::vector<VekProjectionTrack>& tracks) {
  while (DropRepeated(pair, tracks)) {
  }
}
