// Chooses the nearest image of a curve where there are several.

#include <algorithm>
#include <cmath>
#include <numeric>

#include "VekBisect.h"
#include "VekCurve.h"
#include "VekFormulaBreaks.h"
#include "VekHoldsBetween.h"
#include "VekMathInterruption.h"
#include "VekProjectionTracks.h"
#include "VekSurface.h"

namespace {

constexpr double kReserve = 1.25;  // for speeds between the places where they are measured

// How far a point moves at most between two parameters.
class Odometer {
 public:
  void Add(double w, double length) {
    places_.push_back(w), sums_.push_back(sums_.empty() ? 0 : sums_.back() + kReserve * length);
  }
  bool IsEmpty() const { return places_.empty(); }
  double Measure(double from, double to) const { return std::fabs(Read(to) - Read(from)); }

 private:
  double Read(double w) const {
    const auto next = std::upper_bound(places_.begin() + 1, places_.end() - 1, w);
    const size_t i = static_cast<size_t>(next - places_.begin());
    return sums_[i - 1] + (sums_[i] - sums_[i - 1]) * (w - places_[i - 1]) / (places_[i] - places_[i - 1]);
  }

  std::vector<double> places_, sums_;
};

// The ways that compete for being the nearest image of a curve: tracks, and behind them the stands, each by its rank.
class Contest {
 public:
  static constexpr size_t kNone = static_cast<size_t>(-1);
  using Ways = std::vector<size_t>;

  Contest(const VekProjectionPair& pair, const std::vector<VekProjectionImage>& images,
          const std::vector<VekProjectionStand>& stands)
      : pair_(pair) {
    for (const auto& [own, track] : images)
      ways_.push_back({own, track.get(), nullptr, (*track)[0][2], (*track)[track->GetNumberOfPoints() - 1][2]});
    for (const VekProjectionStand& stand : stands) ways_.push_back({&pair, nullptr, &stand, stand.low, stand.high});
    MeasureCurve();
  }

  // A stretch of the curve, and the ways that can be the nearest one somewhere in it.
  struct Stretch {
    double low, high;
    Ways ways;
  };
  // From the first image to the last one, in the sense of the curve. Only short stretches have several ways, or one
  // that ends inside.
  std::vector<Stretch> FindStretches() {
    std::vector<Stretch> stretches;
    if (ways_.empty()) return stretches;
    Stretch all{HUGE_VAL, -HUGE_VAL, GetAll()};
    for (const Way& way : ways_) all.low = std::min(all.low, way.low), all.high = std::max(all.high, way.high);
    // Images that are equally near all along are not divided for ever.
    constexpr double kPieces = 64, kFine = 16;
    most_ = (all.high - all.low) / kPieces;
    least_ = most_ / (kFine + static_cast<double>(ways_.size()));
    Divide(std::move(all), stretches);
    return stretches;
  }
  Ways GetAll() const {
    Ways all(ways_.size());
    std::iota(all.begin(), all.end(), 0);
    return all;
  }
  double GetLow(size_t way) const { return ways_[way].low; }
  double GetHigh(size_t way) const { return ways_[way].high; }

  double GetDistance(size_t way, double w) {
    Way& of = ways_[way];
    if (!of.Reaches(w, w)) return HUGE_VAL;
    if (of.place != w || !of.isExact) {
      double x[3] = {0, 0, w};
      if (of.stand)
        std::copy_n(of.stand->foot, 2, x);
      else if (!VekEvalTrack(*of.pair, *of.track, w, x))
        VekEvalChord(*of.track, w, x);  // close beside a centre of curvature
      of.place = w, of.isExact = true, of.distance = Measure(x);
    }
    return of.distance;
  }
  size_t FindNearest(const Ways& ways, double w) {
    double least = HUGE_VAL;
    for (const size_t way : ways) least = std::min(least, GetRoughDistance(way, w));
    if (!std::isfinite(least)) return kNone;
    size_t nearest = kNone;
    Ways close;
    for (const size_t way : ways)
      if (GetRoughDistance(way, w) <= least + doubt_) close.push_back(way);
    if (close.size() == 1) return close[0];
    double best = HUGE_VAL;
    for (const size_t way : close)
      if (const double distance = GetDistance(way, w); distance < best) best = distance, nearest = way;
    return nearest;
  }
  // Where the second way takes over, when the first one is the nearest at `low` and the second one at `high`: where
  // their distances are equal, or where one of them ends.
  double FindChange(size_t first, size_t second, double low, double high) {
    const double end = first == kNone ? high : std::clamp(GetHigh(first), low, high);
    const double begin = second == kNone ? low : std::clamp(GetLow(second), low, high);
    if (first == kNone) return begin;
    if (second == kNone || begin >= end || GetDistance(first, end) <= GetDistance(second, end)) return end;
    if (GetDistance(second, begin) < GetDistance(first, begin)) return begin;
    return VekBisect(begin, end, [&](double w) { return GetDistance(first, w) <= GetDistance(second, w); }).outside;
  }

 private:
  struct Way {
    const VekProjectionPair* pair;
    const VekMathSetOfPointsNDWithVectors* track;
    const VekProjectionStand* stand;
    double low, high;
    double place = NAN, distance = 0;  // measured last
    bool isExact = false;
    Odometer feet{};  // only along a direction
    bool Reaches(double from, double to) const { return low <= from && high >= to; }
  };

  void MeasureCurve() {
    constexpr int kCells = 8;  // in an arc
    const double low = pair_.domain.GetMin(2), high = pair_.domain.GetMax(2);
    std::vector<double> arcs = {low, high};
    VekAddFormulaBreaks(pair_.curve, low, high, arcs);
    std::sort(arcs.begin(), arcs.end());
    const auto getSpeed = [&](double w) { return pair_.curve->EvalFirstDeriv(pair_.curve->CreateParam(w)).Norm(); };
    curve_.Add(low, 0);
    for (size_t i = 0; i + 1 < arcs.size(); ++i) {
      const double step = (arcs[i + 1] - arcs[i]) / kCells;
      if (!(step > 0)) continue;
      for (int k = 0; k < kCells; ++k) {
        const double from = arcs[i] + k * step;
        curve_.Add(from + step, step * std::max({getSpeed(from + 0.01 * step), getSpeed(from + 0.5 * step),
                                                 getSpeed(from + 0.99 * step)}));
      }
    }
  }
  void MeasureFeet(Way& way) const {
    const VekMathSetOfPointsNDWithVectors& track = *way.track;
    double before[2] = {0, 0};
    for (int i = 0; i < track.GetNumberOfPoints(); ++i) {
      const VekSurParam at = pair_.surface->CreateParam(track[i][0], track[i][1]);
      VekMathVector slopes[2];
      pair_.surface->EvalFirstDeriv(at, slopes[0], slopes[1]);
      const double speed[2] = {slopes[0].Norm(), slopes[1].Norm()};
      double length = 0;
      for (int k = 0; k < 2; ++k) {
        if (i > 0) length += std::max(before[k], speed[k]) * std::fabs(track[i][k] - track[i - 1][k]);
        before[k] = speed[k];
      }
      way.feet.Add(track[i][2], length);
    }
  }
  // By how much a distance can differ between two places. A perpendicular changes no faster than the curve runs,
  // because its foot moves square to it.
  double GetLargestChange(Way& way, double from, double to) const {
    double change = curve_.Measure(from, to);
    if (pair_.direction && way.track) {
      if (way.feet.IsEmpty()) MeasureFeet(way);
      change += way.feet.Measure(from, to);
    }
    return change;
  }

  // The length between the places of a way around a parameter: the more it turns, the shorter.
  double GetStep(size_t way, double w) const {
    const VekMathSetOfPointsNDWithVectors* const track = ways_[way].track;
    if (!track) return GetHigh(way) - GetLow(way);
    const int before = VekFindBefore(*track, w);
    return (*track)[before + 1][2] - (*track)[before][2];
  }

  void Divide(Stretch stretch, std::vector<Stretch>& stretches) {
    const double low = stretch.low, high = stretch.high;
    std::erase_if(stretch.ways, [&](size_t way) { return GetLow(way) >= high || GetHigh(way) <= low; });
    const auto reaches = [&](size_t way) { return ways_[way].Reaches(low, high); };
    if (stretch.ways.size() > 1 && std::any_of(stretch.ways.begin(), stretch.ways.end(), reaches)) {
      VekMathInterruption::Check();
      std::vector<double> least;
      double limit = HUGE_VAL;
      for (const size_t way : stretch.ways) {
        const double from = std::max(low, GetLow(way)), to = std::min(high, GetHigh(way));
        const double middle = std::midpoint(from, to), distance = GetRoughDistance(way, middle);
        const double change =
            std::max(GetLargestChange(ways_[way], from, middle), GetLargestChange(ways_[way], middle, to)) + doubt_;
        least.push_back(distance - change);
        if (reaches(way)) limit = std::min(limit, distance + change);
      }
      size_t i = 0;
      std::erase_if(stretch.ways, [&](size_t) { return least[i++] > limit; });
    }
    const bool isDecided = stretch.ways.empty() || (stretch.ways.size() == 1 && reaches(stretch.ways[0]));
    const double middle = std::midpoint(low, high);
    constexpr double kShare = 0.125;  // of a step
    const auto isShort = [&](size_t way) { return high - low <= kShare * GetStep(way, middle); };
    if (isDecided || high - low <= least_ || middle <= low || middle >= high ||
        (high - low <= most_ && std::all_of(stretch.ways.begin(), stretch.ways.end(), isShort))) {
      stretches.push_back(std::move(stretch));
      return;
    }
    Divide({low, middle, stretch.ways}, stretches);
    Divide({middle, high, std::move(stretch.ways)}, stretches);
  }

  // By chords, which are enough where one branch is clearly nearer than the others.
  double GetRoughDistance(size_t way, double w) {
    Way& of = ways_[way];
    if (of.place == w) return of.distance;
    if (of.stand || !of.Reaches(w, w)) return GetDistance(way, w);
    double x[3];
    VekEvalChord(*of.track, w, x);
    of.place = w, of.isExact = false, of.distance = Measure(x);
    return of.distance;
  }
  double Measure(const double* x) {
    if (x[2] != place_) place_ = x[2], point_ = pair_.EvalCurve(x);
    return pair_.EvalFoot(x).DistanceTo(point_);
  }

  const VekProjectionPair& pair_;
  const double doubt_ = 10 * kProjectionSag * pair_.resolution;
  std::vector<Way> ways_;
  Odometer curve_;
  double least_ = 0, most_ = 0;  // length of a stretch in which several ways are left
  double place_ = NAN;           // of the curve, evaluated last
  VekMathPoint point_;
};

}  // namespace

std::vector<VekProjectionImage> VekKeepClosest(const VekProjectionPair& pair,
                                               const std::vector<VekProjectionImage>& images,
                                               std::vector<VekProjectionStand>& stands) {
  constexpr size_t kSamples = 2;   // in a stretch where several images are about equally near
  constexpr double kEqual = 1e-3;  // resolutions
  // Single places, which have no length on the curve, are left out of the comparison and treated last.
  const auto single = std::stable_partition(stands.begin(), stands.end(), [&](const VekProjectionStand& stand) {
    return (stand.high - stand.low) * pair.speed[2] > pair.resolution;
  });
  const std::vector<VekProjectionStand> singles(single, stands.end());
  stands.erase(single, stands.end());
  Contest contest(pair, images, stands);
  std::vector<VekProjectionImage> kept;
  std::vector<VekProjectionStand> keptStands;
  const std::vector<Contest::Stretch> stretches = contest.FindStretches();
  size_t current = Contest::kNone;
  double from = stretches.empty() ? 0 : stretches[0].low, at = from;
  const auto close = [&](double to) {
    if (current == Contest::kNone) return;
    // Images end a resolution before a pole and go on behind it. What else is there is not nearer.
    constexpr double kGap = 3;  // resolutions
    const bool isCutOut = from > contest.GetLow(current) && to < contest.GetHigh(current);
    if ((to - from) * pair.speed[2] <= (isCutOut ? kGap : 1) * pair.resolution) return;
    if (current >= images.size()) {
      const VekProjectionStand& stand = stands[current - images.size()];
      keptStands.push_back({{stand.foot[0], stand.foot[1]}, from, to});
    } else if (const auto& [own, track] = images[current];
               VekProjectionTrack piece = VekCutTrack(*own, track, from, to)) {
      kept.push_back({own, std::move(piece)});
    }
  };
  for (const Contest::Stretch& stretch : stretches) {
    std::vector<double> stations = {stretch.low, stretch.high};
    for (const size_t way : stretch.ways)
      for (const double end : {contest.GetLow(way), contest.GetHigh(way)})
        if (end > stretch.low && end < stretch.high) stations.push_back(end);
    std::sort(stations.begin(), stations.end());
    const size_t samples = stretch.ways.size() > 1 ? kSamples : 1;
    for (size_t k = 0; k < samples * (stations.size() - 1); ++k) {
      const double* const station = &stations[k / samples];
      if (station[0] == station[1]) continue;
      const double w = std::lerp(station[0], station[1], (static_cast<double>(k % samples) + 0.5) / samples);
      VekMathInterruption::Check();
      size_t nearest = contest.FindNearest(stretch.ways, w);
      // Where branches cross, rounding decides which is nearer: the current branch continues.
      if (nearest != current && nearest != Contest::kNone && current != Contest::kNone &&
          contest.GetDistance(current, w) <= contest.GetDistance(nearest, w) + kEqual * pair.resolution)
        nearest = current;
      if (nearest != current) {
        const double cut = contest.FindChange(current, nearest, at, w);
        // Where branches begin in one place, rounding decides which one is taken first.
        const auto isAsNear = [&](double place) {
          return contest.GetDistance(nearest, place) <= contest.GetDistance(current, place) + kEqual * pair.resolution;
        };
        const double start = nearest == Contest::kNone ? HUGE_VAL : std::max(from, contest.GetLow(nearest));
        const bool isFromStart = current != Contest::kNone && (start - from) * pair.speed[2] <= pair.resolution &&
                                 isAsNear(start) &&
                                 VekHoldsBetween([&](double share) { return isAsNear(std::lerp(start, cut, share)); });
        if (!isFromStart) close(cut);
        from = isFromStart ? start : cut;
        current = nearest;
      }
      at = w;
    }
  }
  if (!stretches.empty()) close(stretches.back().high);
  const Contest::Ways all = contest.GetAll();
  for (const VekProjectionStand& place : singles) {
    const double x[3] = {place.foot[0], place.foot[1], place.low}, limit = pair.GetDistance(x) - pair.resolution;
    const size_t nearest = contest.FindNearest(all, place.low);
    if (nearest == Contest::kNone || contest.GetDistance(nearest, place.low) >= limit) keptStands.push_back(place);
  }
  stands = std::move(keptStands);
  return kept;
}
