// Chooses the nearest image of a curve where there are several.

#include <algorithm>
#include <cmath>

#include "VekBisect.h"
#include "VekMathInterruption.h"
#include "VekProjectionTracks.h"

namespace {

// The ways that compete for being the nearest image of a curve: tracks, and behind them the stands, each by its rank.
class Contest {
 public:
  static constexpr size_t kNone = static_cast<size_t>(-1);

  Contest(const VekProjectionPair& pair, const std::vector<VekProjectionTrack>& tracks,
          const std::vector<VekProjectionStand>& stands)
      : pair_(pair), tracks_(tracks), stands_(stands), rough_(GetNumberOfWays()) {}

  size_t GetNumberOfWays() const { return tracks_.size() + stands_.size(); }
  // Null for a track.
  const VekProjectionStand* GetStand(size_t way) const {
    return way < tracks_.size() ? nullptr : &stands_[way - tracks_.size()];
  }
  bool Reaches(size_t way, double from, double to) const {
    if (const VekProjectionStand* const stand = GetStand(way)) return stand->low <= from && stand->high >= to;
    const VekMathSetOfPointsNDWithVectors& track = *tracks_[way];
    return track[0][2] <= from && track[track.GetNumberOfPoints() - 1][2] >= to;
  }
  double GetDistance(size_t way, double w) const {
    if (!Reaches(way, w, w)) return HUGE_VAL;
    double x[3] = {0, 0, w};
    if (const VekProjectionStand* const stand = GetStand(way))
      std::copy_n(stand->foot, 2, x);
    else if (!VekEvalTrack(pair_, *tracks_[way], w, x))
      return HUGE_VAL;
    return pair_.GetDistance(x);
  }
  // The parameters at which a way begins, ends or has a place.
  std::vector<double> FindStations() const {
    std::vector<double> stations;
    for (const VekProjectionTrack& track : tracks_)
      for (int i = 0; i < track->GetNumberOfPoints(); ++i) stations.push_back((*track)[i][2]);
    for (const VekProjectionStand& stand : stands_) stations.push_back(stand.low), stations.push_back(stand.high);
    std::sort(stations.begin(), stations.end());
    stations.erase(std::unique(stations.begin(), stations.end()), stations.end());
    return stations;
  }
  size_t FindNearest(double w) {
    const double doubt = 10 * kProjectionSag * pair_.resolution;
    for (size_t i = 0; i < rough_.size(); ++i) rough_[i] = GetRoughDistance(i, w);
    size_t nearest = static_cast<size_t>(std::min_element(rough_.begin(), rough_.end()) - rough_.begin());
    if (!std::isfinite(rough_[nearest])) return kNone;
    const double limit = rough_[nearest] + doubt;
    if (std::count_if(rough_.begin(), rough_.end(), [&](double d) { return d <= limit; }) == 1) return nearest;
    double best = HUGE_VAL;
    for (size_t i = 0; i < rough_.size(); ++i)
      if (rough_[i] <= limit)
        if (const double distance = GetDistance(i, w); distance < best) best = distance, nearest = i;
    return nearest;
  }
  // Where the distances of two ways are equal, when the first one is nearer at `low` and the second one at `high`;
  // `otherwise` when one of them ends on the way.
  double FindChange(size_t first, size_t second, double low, double high, double otherwise) const {
    if (first == kNone || second == kNone || !std::isfinite(GetDistance(first, high)) ||
        !std::isfinite(GetDistance(second, low)))
      return otherwise;
    return VekBisect(low, high, [&](double w) { return GetDistance(first, w) <= GetDistance(second, w); }).outside;
  }

 private:
  // By chords, which are enough where one branch is clearly nearer than the others.
  double GetRoughDistance(size_t way, double w) const {
    if (GetStand(way) || !Reaches(way, w, w)) return GetDistance(way, w);
    double x[3];
    VekEvalChord(*tracks_[way], w, x);
    return pair_.GetDistance(x);
  }

  const VekProjectionPair& pair_;
  const std::vector<VekProjectionTrack>& tracks_;
  const std::vector<VekProjectionStand>& stands_;
  std::vector<double> rough_;
};

}  // namespace

std::vector<VekProjectionTrack> VekKeepClosest(const VekProjectionPair& pair,
                                               const std::vector<VekProjectionTrack>& tracks,
                                               std::vector<VekProjectionStand>& stands) {
  constexpr int kSamples = 8;      // between two places of a track
  constexpr double kEqual = 1e-3;  // resolutions
  // Single places, which have no length on the curve, are left out of the comparison and treated last.
  const auto single = std::stable_partition(stands.begin(), stands.end(), [&](const VekProjectionStand& stand) {
    return (stand.high - stand.low) * pair.speed[2] > pair.resolution;
  });
  const std::vector<VekProjectionStand> singles(single, stands.end());
  stands.erase(single, stands.end());
  Contest contest(pair, tracks, stands);
  std::vector<VekProjectionTrack> kept;
  std::vector<VekProjectionStand> keptStands;
  size_t current = Contest::kNone;
  double from = 0, at = 0;
  const auto close = [&](double to) {
    if (current == Contest::kNone || (to - from) * pair.speed[2] <= pair.resolution) return;
    if (const VekProjectionStand* const stand = contest.GetStand(current))
      keptStands.push_back({{stand->foot[0], stand->foot[1]}, from, to});
    else if (VekProjectionTrack piece = VekCutTrack(pair, tracks[current], from, to))
      kept.push_back(std::move(piece));
  };
  const std::vector<double> stations = contest.FindStations();
  for (size_t s = 0; s + 1 < stations.size(); ++s) {
    int rivals = 0;
    for (size_t i = 0; i < contest.GetNumberOfWays(); ++i) rivals += contest.Reaches(i, stations[s], stations[s + 1]);
    // Each rival is sampled at places of its own there.
    const int samples = rivals > 1 ? std::max(2, kSamples / rivals) : 1;
    for (int k = 0; k < samples; ++k) {
      const double w = std::lerp(stations[s], stations[s + 1], (k + 0.5) / samples);
      VekMathInterruption::Check();
      size_t nearest = contest.FindNearest(w);
      // Where branches cross, rounding decides which is nearer: the current branch continues.
      if (nearest != current && nearest != Contest::kNone && current != Contest::kNone &&
          contest.GetDistance(current, w) <= contest.GetDistance(nearest, w) + kEqual * pair.resolution)
        nearest = current;
      if (nearest != current) {
        // Ends of tracks are stations; anywhere else two distances are equal.
        const double cut = contest.FindChange(current, nearest, at, w, k == 0 ? stations[s] : w);
        close(cut);
        current = nearest, from = cut;
      }
      at = w;
    }
  }
  if (!stations.empty()) close(stations.back());
  for (const VekProjectionStand& place : singles) {
    const double x[3] = {place.foot[0], place.foot[1], place.low}, limit = pair.GetDistance(x) - pair.resolution;
    bool isNearest = true;
    for (size_t i = 0; i < contest.GetNumberOfWays() && isNearest; ++i)
      isNearest = contest.GetDistance(i, place.low) >= limit;
    if (isNearest) keptStands.push_back(place);
  }
  stands = std::move(keptStands);
  return kept;
}
