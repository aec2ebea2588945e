/*
 * Removes from a set of tracks in u and v the parts that run along a line of constant u or v where
 * another track runs already. VekTellStretchesOnce makes two passes, one over the lines of the
 * ridges and one over creases and outlines. In each, Lines gathers the stretches that lie on a
 * known line and marks the parts to give up, and a Cutter rebuilds the tracks that have such
 * parts. Stretches name tracks by index, so each pass gathers them anew from the tracks that the
 * pass before has left.
 */
#include "VekToldOnce.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "VekMathInterruption.h"

namespace {

using Track = VekMathSetOfPointsNDWithVectors;
using Range = std::pair<double, double>;

// Who keeps a stretch that several tracks have.
enum class Rank { kOutline, kRidge, kMarch };

// Consecutive places of a track on a line of constant u or v.
struct Stretch {
  Rank rank;
  // Index into the tracks to be cut. Outlines carry 0, which is not read, since nothing is put in
  // their `others`.
  size_t track;
  int first, last;                 // places
  double low, high;                // of the unknown that runs
  std::vector<Range> others = {};  // parts of it that another track has
};

// Unknown `k` is constant, as far as a track that is no farther away counts as on it.
struct Line {
  int k;
  double at, near;
  std::vector<Stretch> stretches = {};
};

// Expects at least two places, the first two with exactly the same constant unknown: if u differs
// at all, v is taken. Dividing by the speed turns `near` from resolutions into units of that
// unknown.
Line FindLine(const VekReflectPlane& plane, const Track& track, double near) {
  const int k = track[0][0] == track[1][0] ? 0 : 1;
  return {k, track[0][k], near * plane.resolution / plane.speed[k]};
}

class Lines {
 public:
  Lines(const VekReflectPlane& plane, std::vector<Line> lines) : plane_(plane), lines_(std::move(lines)) {
    std::stable_sort(lines_.begin(), lines_.end(),
                     [](const Line& a, const Line& b) { return std::pair(a.k, a.at) < std::pair(b.k, b.at); });
    // Lines within reach of the lower one merge into it: with a reach of 0.1, lines at 2 and 2.08
    // leave the one at 2.
    const auto isSame = [](const Line& a, const Line& b) { return a.k == b.k && b.at - a.at <= a.near; };
    lines_.erase(std::unique(lines_.begin(), lines_.end(), isSame), lines_.end());
  }

  // Null when there is none.
  Line* Find(int k, double x) {
    // As the lines are sorted, the nearest is either the first not below (k, x) or the one before
    // it. Either may belong to the other unknown, so `look` tests k.
    const auto next = std::lower_bound(lines_.begin(), lines_.end(), std::pair(k, x),
                                       [](const Line& a, const auto& b) { return std::pair(a.k, a.at) < b; });
    Line* nearest = nullptr;
    const auto look = [&](Line& line) {
      const double away = std::fabs(line.at - x);
      if (line.k == k && away <= line.near && (!nearest || away < std::fabs(nearest->at - x))) nearest = &line;
    };
    if (next != lines_.end()) look(*next);
    if (next != lines_.begin()) look(*(next - 1));
    return nearest;
  }

  void AddStretches(const Track& track, size_t index, Rank rank) {
    const int count = track.GetNumberOfPoints();
    for (int k = 0; k < 2; ++k)
      for (int first = 0, last; first + 1 < count; first = std::max(last, first + 1)) {
        // Without a line here, the search moves on by one place. After a stretch over places 3 to
        // 7 it resumes at 7, which may also begin a stretch on another line.
        last = first;
        Line* const line = Find(k, track[first][k]);
        if (!line) continue;
        while (last + 1 < count && Find(k, track[last + 1][k]) == line) ++last;
        const auto [low, high] = std::minmax(track[first][1 - k], track[last][1 - k]);
        if ((high - low) * plane_.speed[1 - k] > plane_.resolution)
          line->stretches.push_back({rank, index, first, last, low, high});
      }
  }

  // Gives each part of a line to one track: of several marches, to the one that runs there longest. `amongMarches`:
  // whether these share, too.
  void ShareOut(bool amongMarches) {
    for (Line& line : lines_) {
      // Outlines come first, then ridges, then marches from long to short, so whatever precedes a
      // march has the better claim.
      std::stable_sort(line.stretches.begin(), line.stretches.end(), [](const Stretch& a, const Stretch& b) {
        return a.rank != b.rank ? a.rank < b.rank : a.high - a.low > b.high - b.low;
      });
      const double shortest = plane_.resolution / plane_.speed[1 - line.k];
      std::vector<Range> taken;
      for (Stretch& stretch : line.stretches) {
        for (const Range& range : taken) {
          const double low = std::max(range.first, stretch.low), high = std::min(range.second, stretch.high);
          // With marches at 0 to 10 and 8 to 15 that share, the longer keeps all and the other
          // gives up 8 to 10. Overlaps of a resolution or less stay with both.
          if (stretch.rank == Rank::kMarch && high - low > shortest) stretch.others.emplace_back(low, high);
        }
        if (amongMarches || stretch.rank != Rank::kMarch) taken.emplace_back(stretch.low, stretch.high);
      }
    }
  }

  const std::vector<Line>& Get() const { return lines_; }

 private:
  const VekReflectPlane& plane_;
  std::vector<Line> lines_;  // by k, then by the value
};

// What is left of a track without the parts of its stretches that others have. It ends on the line along which these
// run, not just beside it.
class Cutter {
 public:
  Cutter(const VekReflectPlane& plane, const Track& track) : plane_(plane), track_(track) {
    for (int i = 0; i < track.GetNumberOfPoints(); ++i) places_.push_back({track[i][0], track[i][1]});
  }

  std::vector<VekReflectTrack> Cut(const std::vector<std::pair<const Line*, const Stretch*>>& stretches) {
    // Also moves the places that the track keeps. One shared by a stretch of constant u and one of
    // constant v gets both values, and so lands on their crossing.
    for (const auto& [line, stretch] : stretches)
      for (int i = stretch->first; i <= stretch->last; ++i) places_[i][line->k] = line->at;
    for (int i = 0; i + 1 < track_.GetNumberOfPoints(); ++i) {
      const auto found = std::ranges::find_if(
          stretches, [&](const auto& one) { return i >= one.second->first && i < one.second->last; });
      if (found == stretches.end())
        GoOn(places_[i].data(), places_[i + 1].data(), i);
      else
        GoAlong(*found->first, *found->second, i);
    }
    Close();
    // Hands the pieces over, so a Cutter can cut only once.
    return std::move(pieces_);
  }

 private:
  void GoOn(const double* from, const double* to, int i) {
    double vector[2];
    track_.GetVector(i, vector);
    // In a piece already begun, `from` is the point that was added last.
    if (piece_->GetNumberOfPoints() == 0) piece_->AddPointWithVector(from, vector);
    track_.GetVector(i + 1, vector);
    piece_->AddPointWithVector(to, vector);
  }

  // Splits the step where other ranges begin or end, and tests the middle of each part. From 2 to
  // 6 with another track at 3 to 5, the shares are 0, 0.25, 0.75 and 1; the middles are 2.5, 4 and
  // 5.5, and the part round 4 is left out.
  void GoAlong(const Line& line, const Stretch& stretch, int i) {
    const int k = line.k;
    const double *const from = places_[i].data(), *const to = places_[i + 1].data(), way = to[1 - k] - from[1 - k];
    std::vector<double> shares{0, 1};
    for (const Range& other : stretch.others)
      for (const double end : {other.first, other.second})
        if (const double share = way != 0 ? (end - from[1 - k]) / way : 0; share > 0 && share < 1)
          shares.push_back(share);
    std::sort(shares.begin(), shares.end());
    for (size_t s = 0; s + 1 < shares.size(); ++s) {
      const double middle = from[1 - k] + 0.5 * (shares[s] + shares[s + 1]) * way;
      if (std::ranges::any_of(stretch.others,
                              [&](const Range& other) { return middle >= other.first && middle <= other.second; })) {
        Close();
        continue;
      }
      double ends[2][2];
      for (const int end : {0, 1})
        for (int c = 0; c < 2; ++c) ends[end][c] = std::lerp(from[c], to[c], shares[s + static_cast<size_t>(end)]);
      GoOn(ends[0], ends[1], i);
    }
  }

  // Drops a piece no longer than the resolution, and thus an empty one, so closing twice in a row
  // does no harm. A fresh piece must follow at once, as GoOn counts on having one.
  void Close() {
    double length = 0;
    for (int i = 1; i < piece_->GetNumberOfPoints(); ++i) length += plane_.GetLength((*piece_)[i - 1], (*piece_)[i]);
    if (length > plane_.resolution) pieces_.push_back(std::move(piece_));
    piece_ = std::make_unique<Track>(2);
  }

  const VekReflectPlane& plane_;
  const Track& track_;
  std::vector<std::array<double, 2>> places_;
  VekReflectTrack piece_ = std::make_unique<Track>(2);
  std::vector<VekReflectTrack> pieces_;
};

// Keeps the order of the tracks. Ridges have nothing to give up and are moved over whole, so they
// are still the last ones in the next pass.
void CutTracks(const VekReflectPlane& plane, const Lines& lines, std::vector<VekReflectTrack>& tracks) {
  std::vector<std::vector<std::pair<const Line*, const Stretch*>>> cuts(tracks.size());
  for (const Line& line : lines.Get())
    for (const Stretch& stretch : line.stretches)
      if (!stretch.others.empty()) cuts[stretch.track].emplace_back(&line, &stretch);
  std::vector<VekReflectTrack> left;
  for (size_t i = 0; i < tracks.size(); ++i)
    if (cuts[i].empty())
      left.push_back(std::move(tracks[i]));
    else
      for (VekReflectTrack& piece : Cutter(plane, *tracks[i]).Cut(cuts[i])) left.push_back(std::move(piece));
  tracks = std::move(left);
}

}  // namespace

void VekTellStretchesOnce(const VekReflectPlane& plane, std::vector<VekReflectTrack>& tracks, size_t ridges,
                          const std::vector<VekReflectTrack>& outlines) {
  // Beside a ridge the angle hardly changes: a march that comes upon it runs on a little beside it.
  constexpr double kBesideRidge = 10;  // resolutions
  const auto share = [&](const std::vector<Line>& known, bool amongMarches) {
    if (known.empty()) return;
    Lines lines(plane, known);
    for (const VekReflectTrack& outline : outlines) lines.AddStretches(*outline, 0, Rank::kOutline);
    for (size_t i = 0; i < tracks.size(); ++i) {
      VekMathInterruption::Check();
      // Adding instead of subtracting avoids going below zero in unsigned numbers: of 5 tracks
      // with 2 ridges, those at 3 and 4 are ridges.
      lines.AddStretches(*tracks[i], i, i + ridges >= tracks.size() ? Rank::kRidge : Rank::kMarch);
    }
    lines.ShareOut(amongMarches);
    CutTracks(plane, lines, tracks);
  };
  std::vector<Line> known;
  for (size_t i = tracks.size() - ridges; i < tracks.size(); ++i)
    known.push_back(FindLine(plane, *tracks[i], kBesideRidge));
  // Marches do not share here: in so wide a band, two of them may be different lines that both run
  // near the ridge.
  share(known, false);
  known.clear();
  for (const VekCrease& crease : plane.creases)
    known.push_back({crease.k, crease.value, plane.resolution / plane.speed[crease.k]});
  for (const VekReflectTrack& outline : outlines) known.push_back(FindLine(plane, *outline, 1));
  share(known, true);
}
