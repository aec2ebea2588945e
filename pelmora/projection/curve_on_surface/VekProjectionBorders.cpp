#include "VekProjectionBorders.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "VekBisect.h"
#include "VekCurve.h"
#include "VekSurface.h"

// With tangents along the chords.
static VekProjectionTrack MakeTrack(const std::vector<VekProjectionPlace>& places) {
  auto track = std::make_unique<VekMathSetOfPointsNDWithVectors>(3);
  for (size_t i = 0; i < places.size(); ++i) {
    const double *before = places[i ? i - 1 : 0].x, *after = places[std::min(i + 1, places.size() - 1)].x;
    double along[3];
    const double chord = std::hypot(after[0] - before[0], after[1] - before[1], after[2] - before[2]);
    for (int c = 0; c < 3; ++c) along[c] = (after[c] - before[c]) / chord;
    track->AddPointWithVector(places[i].x, along);
  }
  return track;
}

constexpr int kSteps = 64;  // over the whole curve

VekProjectionTrack VekFollowBorder(const VekProjectionPair& pair, const VekProjectionPlace& start,
                                   const VekTracksByFeet& known) {
  constexpr double kParallel = 1e-3;  // sine of the angle to the border
  constexpr double kCrossing = 0.99;  // resolutions: what goes so far out leaves the surface, however slowly
  int side = 0;
  if (pair.GetOvershoot(start.x, &side) == 0) return nullptr;
  const bool isLow = start.x[side] < pair.domain.GetMin(side);
  const double border = isLow ? pair.domain.GetMin(side) : pair.domain.GetMax(side);
  VekMathIntervalND strip = pair.domain;
  strip.SetInterval(
      side, isLow ? VekMathInterval(pair.wide.GetMin(side), border) : VekMathInterval(border, pair.wide.GetMax(side)));
  const auto isFree = [&](const double* x) { return !known.HaveFoot(x, pair.resolution); };
  if (!strip.ContainsPoint(start.x, pair.tolerance.Epsg()) || !isFree(start.x)) return nullptr;
  const double first = pair.domain.GetMin(2), last = pair.domain.GetMax(2), step = (last - first) / kSteps;
  std::vector<VekProjectionPlace> places = {start};
  double low = pair.GetOvershoot(start.x), high = low;
  for (const int sense : {-1, 1}) {
    VekProjectionPlace at = start;
    bool isEnding = false;  // then the end is closed in on, and only that is kept
    for (double h = step; h * pair.speed[2] > 1e-4 * pair.resolution;) {
      const double w = std::clamp(at.x[2] + sense * h, first, last);
      if (w == at.x[2]) break;
      VekProjectionPlace next = at;
      bool isBeside = true;
      double least = low, most = high;
      for (const double share : {0.3, 0.7, 1.}) {  // it may leave the border between two steps
        next.x[2] = share < 1 ? std::lerp(at.x[2], w, share) : w;
        isBeside = isBeside && pair.SolveWith(strip, 2, next.x) && pair.IsFoot(next.x) && isFree(next.x);
        const double overshoot = isBeside ? pair.GetOvershoot(next.x) : HUGE_VAL;
        isBeside = overshoot <= pair.resolution;
        least = std::min(least, overshoot), most = std::max(most, overshoot);
      }
      if (isBeside) at = next, low = least, high = most;
      if (isBeside && !isEnding) places.push_back(at);
      isEnding = isEnding || !isBeside;
      if (isEnding) h *= 0.5;
    }
    if (places.back().x[2] != at.x[2]) places.push_back(at);
    if (sense < 0) std::reverse(places.begin(), places.end());
  }
  double length = 0;
  for (size_t i = 0; i < places.size(); ++i) {
    places[i].x[side] = border;
    if (i > 0) length += pair.GetLengthOnSurface(places[i - 1].x, places[i].x);
  }
  if (places.size() < 2 || high - low > kParallel * std::max(length, pair.resolution) ||
      high - low > kCrossing * pair.resolution)
    return nullptr;
  return MakeTrack(places);
}

bool VekFindTouch(const VekProjectionPair& pair, VekProjectionPlace& place) {
  constexpr double kLeastStep = 1e-3;  // resolutions
  double least = pair.GetOvershoot(place.x);
  for (double step = pair.resolution; least > 0 && step > kLeastStep * pair.resolution;) {
    const VekProjectionPlace from = place;
    for (const double sense : {-1., 1.}) {
      VekProjectionPlace next = from;
      next.x[2] = std::clamp(from.x[2] + sense * step / pair.speed[2], pair.domain.GetMin(2), pair.domain.GetMax(2));
      if (next.x[2] == from.x[2] || !pair.SolveWith(pair.wide, 2, next.x) || !pair.IsFoot(next.x)) continue;
      const double overshoot = pair.GetOvershoot(next.x);
      if (overshoot < least) least = overshoot, place = next;
    }
    step *= place.x[2] == from.x[2] ? 0.5 : 2;
  }
  for (int k = 0; k < 2; ++k) place.x[k] = std::clamp(place.x[k], pair.domain.GetMin(k), pair.domain.GetMax(k));
  return least <= pair.resolution && pair.IsFoot(place.x);
}

namespace {

constexpr double kJump = 3;         // times the way that tangents predict
constexpr double kRounding = 1e-3;  // resolutions

// Follows feet that lie on a border of the surface, though they sway over it by rounding.
class BorderWalk {
 public:
  BorderWalk(const VekProjectionPair& pair, int k, bool isHigh)
      : pair_(pair), k_(k), border_(isHigh ? pair.domain.GetMax(k) : pair.domain.GetMin(k)) {}

  // The whole way of the feet around the start, as far as the curve or the border goes. Null when they leave it: then
  // `left` is the way up to there.
  VekProjectionTrack Run(const VekProjectionPlace& start, const VekTracksByFeet& known,
                         VekProjectionTrack& left) const {
    if (!IsOnBorder(start.x) || known.HaveFoot(start.x, pair_.resolution) || pair_.HasManyFeet(start.x)) return nullptr;
    std::vector<VekProjectionPlace> places = {start};
    const bool endsBefore = Follow(start, pair_.domain.GetMin(2), places);
    std::reverse(places.begin(), places.end());
    const bool endsBehind = Follow(start, pair_.domain.GetMax(2), places);
    if (places.size() < 2) return nullptr;
    if (!endsBefore || !endsBehind) {
      left = MakeTrack(places);
      return nullptr;
    }
    if (!AddBends(places)) {
      left = MakeTrack(places);
      return nullptr;
    }
    const VekMathInterval& along = pair_.domain.GetInterval(1 - k_);
    for (VekProjectionPlace& place : places) {
      place.x[k_] = border_;
      place.x[1 - k_] = std::clamp(place.x[1 - k_], along.GetMin(), along.GetMax());
    }
    const std::vector<double> turns = AddTurns(places);
    VekProjectionTrack track = MakeTrack(places);
    SetTangents(turns, *track);
    return track;
  }

 private:
  bool IsOnBorder(const double* x) const {
    constexpr double kNear = 0.9;  // resolutions
    return std::fabs(x[k_] - border_) * pair_.speed[k_] <= kNear * pair_.resolution && pair_.IsFoot(x);
  }

  // The foot for the value of an unknown: of the curve's parameter, or of that along the border. Beside a pole in which
  // the border ends, the surface is so narrow that rounding puts it far beyond that: there the border itself has one.
  bool FindFoot(double* x, int known = 2) const {
    double free[3] = {x[0], x[1], x[2]};
    if (pair_.SolveWith(pair_.wide, known, free) && IsOnBorder(free)) {
      std::copy_n(free, 3, x);
      return true;
    }
    x[k_] = border_;
    return pair_.SolveOnLine(k_, known, x) && IsOnBorder(x);
  }

  // Returns false when the feet neither stay on the border until the curve ends, nor come to an end of the border.
  bool Follow(VekProjectionPlace at, double end, std::vector<VekProjectionPlace>& places) const {
    constexpr int kMostTries = 64 * kSteps;
    const double step = pair_.domain.GetInterval(2).Length() / kSteps;
    const auto add = [&](const VekProjectionPlace& place) {
      if (pair_.GetLengthOnCurve(places.back().x, place.x) <= pair_.resolution) places.pop_back();
      places.push_back(place);
    };
    double h = step;
    for (int tries = 0; at.x[2] != end; ++tries) {
      const double w = std::clamp(end, at.x[2] - h, at.x[2] + h);
      if (w == at.x[2] || tries == kMostTries) return false;  // the curve is endless
      if (Reach(w, at)) {
        add(at), h = std::min(step, 2 * h);
        continue;
      }
      VekProjectionPlace corner = at;
      const bool endsThere = ReachCorner(w, corner);
      h *= 0.5;
      if (endsThere &&
          (pair_.GetLengthOnCurve(at.x, corner.x) > pair_.resolution || h * pair_.speed[2] <= pair_.resolution))
        return add(corner), true;
      if (h * pair_.speed[2] <= pair_.resolution) return false;
    }
    return true;
  }

  // Returns whether the tangents explain the way between two feet: otherwise these lie on different branches. Beside a
  // fold of the feet one tangent alone would explain any way; on an axis there is none.
  bool LeadsTo(const VekProjectionPlace& from, const VekProjectionPlace& to) const {
    const double way = pair_.GetLengthOnSurface(from.x, to.x), step = std::fabs(to.x[2] - from.x[2]);
    const auto isExplainedAt = [&](const double* x) {
      double tangent[3];
      return pair_.GetTangent(x, tangent) && (way - pair_.resolution) * std::fabs(tangent[2]) <=
                                                 kJump * std::fabs(tangent[1 - k_]) * pair_.speed[1 - k_] * step;
    };
    return isExplainedAt(from.x) && (isExplainedAt(to.x) || pair_.HasManyFeet(to.x));
  }

  // Returns whether the feet go straight on between two places. Just behind a crossing of branches a search may find
  // the other branch, and in a centre of curvature any foot.
  bool IsSmooth(const VekProjectionPlace& from, const VekProjectionPlace& to) const {
    constexpr double kShort = 5;                        // resolutions
    constexpr double kCorner = 0.25, kStraight = 0.01;  // of the change of the slope, and of the slope
    const double slopes[2] = {GetSlope(from.x), GetSlope(to.x)}, step = to.x[2] - from.x[2];
    const double change = std::fabs(slopes[1] - slopes[0]);
    if (!std::isfinite(change)) return pair_.GetLengthOnCurve(from.x, to.x) <= kShort * pair_.resolution;
    const double bend = std::fabs(to.x[1 - k_] - from.x[1 - k_] - std::midpoint(slopes[0], slopes[1]) * step);
    return bend * pair_.speed[1 - k_] <= pair_.resolution ||
           bend <= std::max(kCorner * change, kStraight * std::max(std::fabs(slopes[0]), std::fabs(slopes[1]))) *
                       std::fabs(step);
  }

  // Goes on to a parameter of the curve.
  bool Reach(double w, VekProjectionPlace& at) const {
    VekProjectionPlace next = at;
    for (const double share : {0.3, 0.7, 1.}) {  // the feet may leave the border between two steps
      const double slope = GetSlope(next.x), former = next.x[2];
      next.x[2] = share < 1 ? std::lerp(at.x[2], w, share) : w;
      if (std::isfinite(slope)) next.x[1 - k_] += slope * (next.x[2] - former);
      if (!FindFoot(next.x)) return false;
      if (!pair_.domain.GetInterval(1 - k_).Contains(next.x[1 - k_],
                                                     kRounding * pair_.resolution / pair_.speed[1 - k_]))
        return false;
    }
    if (!LeadsTo(at, next) || !IsSmooth(at, next)) return false;
    at = next;
    return true;
  }

  // Goes on to where the border itself ends, at a corner or a seam, if that is before a parameter of the curve.
  bool ReachCorner(double w, VekProjectionPlace& at) const {
    constexpr double kTouching = 1e-3;  // of the curve's speed: a foot that is slower turns back there
    const VekMathInterval& along = pair_.domain.GetInterval(1 - k_);
    double tangent[3];
    if (!pair_.GetTangent(at.x, tangent)) return false;
    // The corner to which the feet go: in a centre of curvature the other one is a foot, too, and close beside it the
    // tangent is rounding.
    constexpr double kThere = 5;  // resolutions
    const double below = at.x[1 - k_] - along.GetMin(), above = along.GetMax() - at.x[1 - k_];
    const bool isUp = std::min(below, above) * pair_.speed[1 - k_] <= kThere * pair_.resolution
                          ? above < below
                          : (tangent[1 - k_] > 0) == ((w - at.x[2]) * tangent[2] > 0);
    VekProjectionPlace next = at;
    next.x[1 - k_] = isUp ? along.GetMax() : along.GetMin();
    if (!FindFoot(next.x, 1 - k_) || (next.x[2] - at.x[2]) * (next.x[2] - w) > 0 ||
        !pair_.GetTangent(next.x, tangent) ||
        std::fabs(tangent[1 - k_]) * pair_.speed[1 - k_] <= kTouching * std::fabs(tangent[2]) * pair_.speed[2] ||
        (pair_.GetLengthOnSurface(at.x, next.x) > kThere * pair_.resolution &&
         !(LeadsTo(at, next) && IsSmooth(at, next))))
      return false;
    at = next;
    return true;
  }

  // Adds places until tangents predict what lies between them: on a long way the feet may turn back and forth again.
  // Returns false where there is no such way, as a step has led over a gap between two folds.
  bool AddBends(std::vector<VekProjectionPlace>& places) const {
    constexpr int kMostThirds = 8;
    constexpr double kGap = 100;  // resolutions
    std::vector<VekProjectionPlace> all = {places[0]};
    for (size_t i = 1; i < places.size(); ++i) {
      const size_t known = all.size();
      if (AddBends(places[i - 1], places[i], kMostThirds, all)) continue;
      if (pair_.GetLengthOnCurve(places[i - 1].x, places[i].x) > kGap * pair_.resolution) return false;
      all.resize(known);
      all.push_back(places[i]);
    }
    places = std::move(all);
    return true;
  }
  // Returns false where a search has found another branch, so that the feet seem to jump.
  bool AddBends(const VekProjectionPlace& from, const VekProjectionPlace& to, int depth,
                std::vector<VekProjectionPlace>& all) const {
    constexpr double kGood = 0.5;  // resolutions
    const double step = to.x[2] - from.x[2], slopes[2] = {GetSlope(from.x), GetSlope(to.x)};
    VekProjectionPlace inside[2];
    double worst = 0;
    for (const int i : {0, 1}) {
      const double s = i ? 2 / 3. : 1 / 3., foretold = std::lerp(from.x[1 - k_], to.x[1 - k_], s * s * (3 - 2 * s)) +
                                                       s * (1 - s) * step * ((1 - s) * slopes[0] - s * slopes[1]);
      for (int k = 0; k < 3; ++k) inside[i].x[k] = std::lerp(from.x[k], to.x[k], s);
      if (std::isfinite(foretold)) inside[i].x[1 - k_] = foretold;
      if (!FindFoot(inside[i].x)) return false;
      worst = std::max(worst, std::fabs(inside[i].x[1 - k_] - foretold) * pair_.speed[1 - k_]);
    }
    if (depth > 0 && !(worst <= kGood * pair_.resolution))
      return AddBends(from, inside[0], depth - 1, all) && AddBends(inside[0], inside[1], depth - 1, all) &&
             AddBends(inside[1], to, depth - 1, all);
    all.push_back(to);
    return pair_.GetLengthOnSurface(from.x, to.x) <=
           kJump * std::max(std::fabs(slopes[0]), std::fabs(slopes[1])) * pair_.speed[1 - k_] * std::fabs(step) +
               pair_.resolution;
  }
  // How the feet move along the border with the curve's parameter.
  double GetSlope(const double* x) const {
    double tangent[3];
    return pair_.GetTangent(x, tangent) ? tangent[1 - k_] / tangent[2] : HUGE_VAL;
  }

  // Adds the places where the feet turn back on the border. Returns their parameters on the curve.
  std::vector<double> AddTurns(std::vector<VekProjectionPlace>& places) const {
    std::vector<double> turns;
    std::vector<VekProjectionPlace> all = {places[0]};
    for (size_t i = 1; i < places.size(); ++i) {
      const VekProjectionPlace &from = places[i - 1], &to = places[i];
      VekProjectionPlace turn = from;
      const double slope = GetSlope(from.x);
      const auto goesOn = [&](double w) {
        VekProjectionPlace next = turn;
        next.x[2] = w;
        if (!pair_.SolveWith(pair_.wide, 2, next.x) || GetSlope(next.x) * slope <= 0) return false;
        turn = next;
        return true;
      };
      if (GetSlope(to.x) * slope < 0 && std::isfinite(slope)) {
        VekBisect(from.x[2], to.x[2], goesOn);
        turn.x[k_] = border_;
        const bool isClear[2] = {pair_.GetLengthOnSurface(from.x, turn.x) > kRounding * pair_.resolution,
                                 pair_.GetLengthOnSurface(turn.x, to.x) > kRounding * pair_.resolution};
        if (isClear[0] && isClear[1]) all.push_back(turn);
        turns.push_back(isClear[0] ? isClear[1] ? turn.x[2] : to.x[2] : from.x[2]);
      }
      all.push_back(to);
    }
    places = std::move(all);
    return turns;
  }

  // Where the curve crosses an axis, only the chords show the way.
  void SetTangents(const std::vector<double>& turns, VekMathSetOfPointsNDWithVectors& track) const {
    constexpr double kBend = 0.3;  // of the curve's speed, between a tangent and its chord
    for (int i = 0; i < track.GetNumberOfPoints(); ++i) {
      double tangent[3], chord[3];
      track.GetVector(i, chord);
      double way = 0;  // along the border
      if (std::find(turns.begin(), turns.end(), track[i][2]) == turns.end()) {
        if (!pair_.GetTangent(track[i], tangent) || tangent[2] == 0) continue;
        way = tangent[1 - k_] / tangent[2];
        if (std::fabs(way - chord[1 - k_] / chord[2]) * pair_.speed[1 - k_] > kBend * pair_.speed[2]) continue;
      }
      const double length = std::hypot(way, 1);
      tangent[k_] = 0, tangent[1 - k_] = way / length, tangent[2] = 1 / length;
      track.ReplaceVector(i, tangent);
    }
  }

  const VekProjectionPair& pair_;
  const int k_;
  const double border_;
};

}  // namespace

VekWholeBorders::VekWholeBorders(const VekProjectionPair& pair) : pair_(pair), known_(pair) {
  for (int i = 0; i < 4; ++i) left_.push_back({{}, VekTracksByFeet(pair)});
}

void VekWholeBorders::Follow(const VekProjectionPlace& start) {
  if (known_.HaveFoot(start.x, pair_.resolution)) return;
  for (int i = 0; i < 4; ++i) {
    auto& [tracks, known] = left_[static_cast<size_t>(i)];
    VekProjectionTrack left;
    if (VekProjectionTrack track = BorderWalk(pair_, i / 2, i % 2 == 1).Run(start, known, left)) {
      known_.Add(*track);
      this->tracks.push_back(std::move(track));
      return;
    }
    if (!left) continue;
    known.Add(*left);
    tracks.push_back(std::move(left));
  }
}
