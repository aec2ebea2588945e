/*
 * Finds tracks by the places of their feet in space. Add only stores a pointer; the next question
 * measures what is new, cutting each track into short chains with a box round their feet. Both
 * questions let the boxes choose chains: HaveFoot then evaluates the track itself, while
 * FindAround only compares parameters.
 */
#include "VekTracksByFeet.h"

#include <algorithm>
#include <cmath>

VekTracksByFeet::VekTracksByFeet(const VekProjectionPair& pair, const std::vector<VekProjectionTrack>& tracks)
    : pair_(pair) {
  for (const VekProjectionTrack& track : tracks) Add(*track);
}

void VekTracksByFeet::MeasureNew() const {
  for (; measured_ < tracks_.size(); ++measured_) Measure(measured_);
}

void VekTracksByFeet::Measure(size_t rank) const {
  constexpr int kLength = 12;
  const VekMathSetOfPointsNDWithVectors& track = *tracks_[rank];
  const int last = track.GetNumberOfPoints() - 1;
  VekMathPoint before = pair_.EvalFoot(track[0]);
  for (int first = 0; first < last; first += kLength) {
    // Neighbouring chains share a point, so no arc is left out: 26 points give 0 to 12, 12 to 24
    // and 24 to 25. Chains and boxes are added in step, as the index of a box is used for its
    // chain.
    const Chain chain{rank, first, std::min(first + kLength, last)};
    VekMathBox box(before, before);
    double longest = 0;
    for (int i = first + 1; i <= chain.last; ++i) {
      const VekMathPoint foot = pair_.EvalFoot(track[i]);
      box.AddInside(foot);
      longest = std::max({longest, foot.DistanceTo(before), pair_.GetLengthOnSurface(track[i - 1], track[i])});
      before = foot;
    }
    box.Inflate(longest + 2 * kProjectionSag * pair_.resolution);  // more than any arc bulges
    chains_.push_back(chain);
    boxes_.Add(box);
  }
}

bool VekTracksByFeet::HaveFoot(const double* x, double near, double beyond) const {
  MeasureNew();
  if (chains_.empty()) return false;
  const VekMathPoint foot = pair_.EvalFoot(x);
  return boxes_.FindNear(foot, near, [&](int i) {
    const auto& [rank, first, last] = chains_[static_cast<size_t>(i)];
    const VekMathSetOfPointsNDWithVectors& track = *tracks_[rank];
    const double w = std::clamp(x[2], track[first][2], track[last][2]);
    // With chains over 0 to 12 and 12 to 24, a w of 20 is clamped to 12 in the first and refused
    // there; the second compares it. A w of 25 is compared with the end at 24, if `beyond` allows.
    if (w != x[2] && w != track[0][2] && w != track[track.GetNumberOfPoints() - 1][2]) return false;  // another chain
    double y[3];
    return std::fabs(x[2] - w) * pair_.speed[2] <= beyond && VekEvalTrack(pair_, track, w, y) &&
           foot.DistanceTo(pair_.EvalFoot(y)) <= near;
  });
}

std::vector<size_t> VekTracksByFeet::FindAround(const double* x) const {
  MeasureNew();
  std::vector<size_t> found;
  if (chains_.empty()) return found;
  const double beside = pair_.resolution / pair_.speed[2];
  boxes_.FindNear(pair_.EvalFoot(x), pair_.resolution, [&](int i) {
    const auto& [rank, first, last] = chains_[static_cast<size_t>(i)];
    const VekMathSetOfPointsNDWithVectors& track = *tracks_[rank];
    if (x[2] >= track[first][2] - beside && x[2] <= track[last][2] + beside) found.push_back(rank);
    // Never accepting a box keeps the search going through all of them. A track may be found by
    // several of its chains, hence the removal of duplicates below.
    return false;
  });
  std::sort(found.begin(), found.end());
  found.erase(std::unique(found.begin(), found.end()), found.end());
  return found;
}
