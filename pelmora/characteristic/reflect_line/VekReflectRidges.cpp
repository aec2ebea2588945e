#include "VekReflectRidges.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <utility>

#include "VekBisect.h"
#include "VekHoldsBetween.h"
#include "VekMathConstants.h"
#include "VekMathInterruption.h"
#include "VekMathInterval.h"
#include "VekMathVector2D.h"
#include "VekSettleOnRidge.h"
#include "VekSurface.h"

namespace {

using Interval = VekMathInterval;
using Place = VekMathVector2D;  // (u, v) as lengths in space

// By how much a patch misses the wanted angle, by its own formula: at its creases the surface has that of the next one.
double GetAngleError(const VekReflectPlane& plane, const VekSmoothCell& patch, const double* x, double cosine) {
  double jet[9];
  plane.shape->EvalJet(patch.i, patch.j, x[0], x[1], 1, jet);
  const VekMathVector normal = VekMathVector(jet + 3) ^ VekMathVector(jet + 6);
  if (!(normal.Norm() > 0)) return HUGE_VAL;
  VekMathPoint point(jet);
  if (plane.offset != 0) point = point + normal * (plane.offset / normal.Norm());
  const VekMathVector light = plane.GetLight(point);
  const double angle = std::atan2((normal ^ light).Norm(), normal * light),
               error = std::fabs(angle - std::acos(cosine));
  // Where a fold turned the normal, it has the opposite angle.
  return plane.isLevel && plane.isFolded ? std::min(error, VekPI - error) : error;
}

// The ridges of one patch. It has one formula: so a ridge runs on to the border of the patch, or closes. Where the
// angle is left inside, it was only nearly reached.
class PatchRidges {
 public:
  PatchRidges(const VekReflectPlane& plane, const VekSmoothCell& patch, bool isOpposite)
      : plane_(plane), patch_(patch), cosine_((isOpposite ? -1 : 1) * std::cos(plane.light.angle)) {
    for (int k = 0; k < 2; ++k) low_[k] = patch.low[k] * plane.speed[k], high_[k] = patch.high[k] * plane.speed[k];
    width_ = std::min(high_[0] - low_[0], high_[1] - low_[1]);
    least_ = std::min(plane.resolution, 1e-3 * width_);
  }

  void Add(const VekReflectTouch& touch) {
    const Place near(touch.place[0] * plane_.speed[0], touch.place[1] * plane_.speed[1]);
    // What a ridge touches stretches across the patch. A line that runs almost level for a while is tried there once.
    constexpr double kSamePlace = 0.03;  // of the width
    if ((near - failed_).Norm() > kSamePlace * width_ && !AddFrom(near, touch.size)) failed_ = near;
  }

  // Adds the ridge near a place, unless it is known. False when there is none.
  bool AddFrom(const Place& near, double size) {
    if (IsKnown(near, size)) return true;
    for (const int k : {0, 1}) {
      const Place across = k == 0 ? Place(1, 0) : Place(0, 1);
      step_ = least_;
      const std::optional<Place> start = Settle(near, across, std::max(2 * size, 0.01 * width_), step_);
      if (!start || !IsInside(*start)) continue;
      if (IsKnown(*start, plane_.resolution) || AddIsoLine(*start)) return true;
      const bool isSteeperInU = GetError(*start + Place(step_, 0)) > GetError(*start + Place(0, step_));
      std::optional<std::vector<Place>> ridge = Follow(*start, isSteeperInU ? Place(1, 0) : Place(0, 1));
      if (ridge) ridges_.push_back(std::move(*ridge));
      return ridge.has_value();
    }
    return false;
  }

  size_t GetNumberOfRidges() const { return ridges_.size(); }

  // A place that a ridge comes to behind its end.
  Place GetBeyond(size_t ridge, bool atEnd, double way) const {
    const std::vector<Place>& places = ridges_[ridge];
    const Place &end = atEnd ? places.back() : places.front(), &former = atEnd ? places[places.size() - 2] : places[1];
    return end + (end - former) * (way / (end - former).Norm());
  }

  bool IsAlongIsoLine(size_t ridge) const { return IsIsoLine(ridges_[ridge]); }
  bool IsClosed(size_t ridge) const { return (ridges_[ridge].front() - ridges_[ridge].back()).Norm() == 0; }

  // Whether a ridge has the angle itself. One that only comes close to it has it within a tolerance.
  bool IsExact(size_t ridge) const {
    constexpr double kRounding = 1e-11,
                     kShare = 3 * kRidgeExactness;  // radians, and of what is missed a resolution aside
    const std::vector<Place>& places = ridges_[ridge];
    for (size_t i = 1; i < places.size(); ++i) {
      const Place &at = places[i], along = (at - places[i - 1]) / (at - places[i - 1]).Norm();
      const double error = GetError(at);
      if (error > kRounding && error > kShare * GetError(at + GetAcross(along) * plane_.resolution)) return false;
    }
    return true;
  }

  // Whether a ridge passes a place, and doesn't just end or begin near it.
  bool Covers(const Place& at) const {
    return FindChord(at, plane_.resolution, [&](const Place& from, const Place& chord) {
      const double share = from * chord / (chord * chord);
      return share >= 0 && share <= 1;
    });
  }

  void Drop(size_t ridge) { ridges_.erase(ridges_.begin() + static_cast<long>(ridge)); }

  // Whether a place beside the patch is on a ridge of this one, or its angle is another one altogether, behind a
  // crease.
  bool GoesOn(const Place& at) const {
    constexpr double kNear = 3;  // resolutions
    return IsKnown(at, kNear * plane_.resolution) || GetError(at) > plane_.tolerance.AngularTolerance();
  }

  void TakeTracks(std::vector<VekReflectTrack>& tracks) {
    for (const std::vector<Place>& ridge : ridges_) {
      if (IsIsoLine(ridge)) continue;  // found elsewhere
      auto track = std::make_unique<VekMathSetOfPointsNDWithVectors>(2);
      for (size_t i = 0; i < ridge.size(); ++i) {
        const Place tangent = GetTangent(ridge, i);
        double x[2], vector[2];
        for (int k = 0; k < 2; ++k) {
          x[k] = std::clamp(ridge[i][k] / plane_.speed[k], patch_.low[k], patch_.high[k]);
          vector[k] = tangent[k] / plane_.speed[k];
        }
        const double size = std::hypot(vector[0], vector[1]);
        for (double& value : vector) value /= size;
        track->AddPointWithVector(x, vector);
      }
      tracks.push_back(std::move(track));
    }
  }

 private:
  double GetError(const Place& at) const {
    const double x[2] = {at[0] / plane_.speed[0], at[1] / plane_.speed[1]};
    return GetAngleError(plane_, patch_, x, cosine_);
  }

  // The ridge's own place on a line across it.
  std::optional<Place> Settle(const Place& near, const Place& across, double reach) const {
    double step = step_;
    return Settle(near, across, reach, step);
  }
  std::optional<Place> Settle(const Place& near, const Place& across, double reach, double& step) const {
    const auto found = VekSettleOnRidge([&](double d) { return GetError(near + across * d); }, plane_.isLevel, reach,
                                        step_, kRidgeExactness * plane_.resolution);
    if (!found) return {};
    const Place at = near + across * found->at;
    if (!IsOnRidge(at, across, found->step)) return {};
    step = found->step;
    return at;
  }

  // Where the angle leaves the wanted one at once, rounding of the place counts: so errors beside it are looked at.
  bool IsOnRidge(const Place& at, const Place& across, double step) const {
    constexpr double kRounding = 1e-3;
    const double error = GetError(at);
    return error <= plane_.tolerance.AngleEpsilon() || error <= kRounding * GetError(at + across * step);
  }

  std::optional<Place> GoOn(const Place& from, const Place& along, double way) const {
    return Settle(from + along * way, GetAcross(along), std::max({0.5 * way, 2 * step_, 0.01 * width_}));
  }

  static Place GetAcross(const Place& along) { return {-along[1], along[0]}; }

  bool IsInside(const Place& at) const {
    const double slack = kRidgeExactness * plane_.resolution;
    for (int k = 0; k < 2; ++k)
      if (at[k] < low_[k] - slack || at[k] > high_[k] + slack) return false;
    return true;
  }

  // Both ways from a place. Nothing when it ends inside the patch.
  std::optional<std::vector<Place>> Follow(const Place& start, const Place& across) {
    const double first = std::max(4 * step_, 1e-3 * width_);
    Place along = GetAcross(across);
    std::optional<Place> next = Settle(start + along * first, across, 4 * first);
    if (!next) return {};
    along = (*next - start) / (*next - start).Norm();
    std::vector<Place> ways[2];
    for (const int way : {0, 1}) {
      const std::optional<bool> isClosed = Go(start, way ? along : -along, first, ways[way]);
      if (!isClosed) return {};
      if (*isClosed) {
        ways[way].insert(ways[way].begin(), start);
        return ways[way];
      }
    }
    std::vector<Place> ridge(ways[0].rbegin(), ways[0].rend());
    ridge.push_back(start);
    ridge.insert(ridge.end(), ways[1].begin(), ways[1].end());
    const auto same = std::ranges::unique(
        ridge, [&](const Place& a, const Place& b) { return (b - a).Norm() <= kRidgeExactness * plane_.resolution; });
    ridge.erase(same.begin(), same.end());
    double length = 0;
    for (size_t i = 1; i < ridge.size(); ++i) length += (ridge[i] - ridge[i - 1]).Norm();
    if (length <= plane_.resolution) return {};
    return ridge;
  }

  // Returns whether it came back to its start, or nothing when it ended inside.
  std::optional<bool> Go(const Place& start, Place along, double step, std::vector<Place>& places) {
    constexpr double kTurn = 0.1;     // radians, from one place to the next
    constexpr double kLongest = 0.1;  // of the patch's width
    constexpr size_t kMost = 10000;   // only one that slipped over to another ridge would run round that for ever
    const double shortest = 0.1 * step;
    for (Place at = start; places.size() < kMost;) {
      VekMathInterruption::Check();
      const std::optional<Place> next = GoOn(at, along, step);
      const Place chord = next ? (*next - at) / (*next - at).Norm() : along;
      if (!next || std::fabs(along ^ chord) > 0.5 * kTurn) {
        if ((step *= 0.5) < shortest) return {};
        continue;
      }
      if (!IsInside(*next)) {
        places.push_back(FindBorder(at, along, *next));
        return false;
      }
      // A closed ridge comes by its start again.
      if (places.size() > 2) {
        const double share = (start - at) * chord, length = (*next - at).Norm();
        if (share > 0 && share <= length && std::fabs((start - at) ^ chord) <= kTurn * length) {
          places.push_back(start);
          return true;
        }
      }
      places.push_back(*next);
      along = 2 * (along * chord) * chord - along;
      at = *next;
      step = std::min(1.5 * step, kLongest * width_);
    }
    return {};
  }

  // Where a ridge leaves the patch between two places. Another line may cross it there, where it can't be solved for:
  // it goes straight on to the border then.
  Place FindBorder(const Place& inside, const Place& along, const Place& outside) const {
    constexpr double kNear = 0.02;  // of the width
    const double length = (outside - inside).Norm();
    Place end = inside;
    VekBisect<30>(0, length, [&](double way) {
      const std::optional<Place> there = GoOn(inside, along, way);
      if (!there || !IsInside(*there)) return false;
      end = *there;
      return true;
    });
    const Place ahead = (outside - end) / (outside - end).Norm();
    double way = HUGE_VAL;
    for (int k = 0; k < 2; ++k)
      if (ahead[k] != 0) way = std::min(way, ((ahead[k] > 0 ? high_[k] : low_[k]) - end[k]) / ahead[k]);
    return way > 0 && way <= kNear * width_ ? end + ahead * way : end;
  }

  // From places close to it.
  Place GetTangent(const std::vector<Place>& ridge, size_t i) {
    const Place chord = ridge[std::min(i + 1, ridge.size() - 1)] - ridge[i > 0 ? i - 1 : 0],
                along = chord / chord.Norm();
    const double way = std::max(4 * step_, 1e-3 * width_);
    const std::optional<Place> before = Settle(ridge[i] - along * way, GetAcross(along), way),
                               behind = Settle(ridge[i] + along * way, GetAcross(along), way);
    return before && behind ? (*behind - *before) / (*behind - *before).Norm() : along;
  }

  bool IsKnown(const Place& at, double distance) const {
    return FindChord(at, distance, [](const Place&, const Place&) { return true; });
  }

  // Whether a chord of a ridge that is near a place fulfils a condition.
  template <class Condition>
  bool FindChord(const Place& at, double distance, const Condition& condition) const {
    constexpr double kSag = 0.02;  // of a chord, as they turn
    for (const std::vector<Place>& ridge : ridges_)
      for (size_t i = 1; i < ridge.size(); ++i) {
        const Place chord = ridge[i] - ridge[i - 1], from = at - ridge[i - 1];
        const double share = std::clamp(from * chord / (chord * chord), 0., 1.);
        if ((from - chord * share).Norm() <= distance + kSag * chord.Norm() && condition(from, chord)) return true;
      }
    return false;
  }

  // Ridges along iso lines are found elsewhere: here they need not be followed.
  bool AddIsoLine(const Place& start) {
    for (int k = 0; k < 2; ++k) {
      Place places[3] = {start, start, start};
      places[0][k] = low_[k], places[1][k] = high_[k], places[2][k] = std::lerp(low_[k], high_[k], kVekShares[0]);
      const Place across = k == 0 ? Place(0, 1) : Place(1, 0);
      if (!std::ranges::all_of(places, [&](const Place& at) {
            return GetError(at) <= VekReflectPlane::kSameAngle && IsOnRidge(at, across, step_);
          }))
        continue;
      ridges_.push_back({places[0], places[1]});
      return true;
    }
    return false;
  }

  bool IsIsoLine(const std::vector<Place>& ridge) const {
    for (int k = 0; k < 2; ++k)
      if (std::ranges::all_of(ridge, [&](Place at) {
            if (std::fabs(at[k] - ridge[0][k]) > plane_.resolution) return false;
            at[k] = ridge[0][k];
            return GetError(at) <= VekReflectPlane::kSameAngle;
          }))
        return true;
    return false;
  }

  const VekReflectPlane& plane_;
  const VekSmoothCell& patch_;
  const double cosine_;
  double low_[2], high_[2], width_, least_;
  double step_ = 0;                   // beside the ridge that is followed
  Place failed_{HUGE_VAL, HUGE_VAL};  // the last one from which no ridge was found
  std::vector<std::vector<Place>> ridges_;
};

// The ridges of all patches. Interpolated surfaces come close to the angle along a crest, here within the tolerance and
// there not: what goes on nowhere is dropped, so that such a crest is told as a whole or not at all.
class SurfaceRidges {
 public:
  SurfaceRidges(const VekReflectPlane& plane, bool isOpposite) : plane_(plane), isOpposite_(isOpposite) {}

  std::vector<VekReflectTrack> Follow(const std::vector<VekReflectTouch>& touches) {
    for (const VekReflectTouch& touch : touches) Get(touch.patch).Add(touch);
    std::vector<VekReflectTrack> tracks;
    if (std::ranges::all_of(ridges_, [](const auto& patch) { return patch.second.GetNumberOfRidges() == 0; }))
      return tracks;
    cells_ = plane_.GetPatches();
    GoOn();
    DropNearlyReached();
    for (auto& [corner, patch] : ridges_) patch.TakeTracks(tracks);
    return tracks;
  }

 private:
  using Corner = std::pair<double, double>;
  // How far behind the end of a ridge others are looked for: it may pass over a corner of a patch that is next to
  // nothing.
  static constexpr double kBeyond[] = {1, 3};  // resolutions

  PatchRidges& Get(const VekSmoothCell& patch) {
    return ridges_.try_emplace({patch.low[0], patch.low[1]}, plane_, patch, isOpposite_).first->second;
  }

  // Null outside the surface.
  const VekSmoothCell* FindCell(const Place& at) const {
    const double x[2] = {at[0] / plane_.speed[0], at[1] / plane_.speed[1]};
    for (int k = 0; k < 2; ++k)
      if (x[k] < plane_.domain.GetMin(k) || x[k] > plane_.domain.GetMax(k)) return nullptr;
    const auto next = std::ranges::upper_bound(cells_, x[0], {}, [](const VekSmoothCell& cell) { return cell.low[0]; });
    if (next == cells_.begin()) return nullptr;
    const auto [first, last] = std::ranges::equal_range(cells_.begin(), next, std::prev(next)->low[0], {},
                                                        [](const VekSmoothCell& cell) { return cell.low[0]; });
    const auto above =
        std::ranges::upper_bound(first, last, x[1], {}, [](const VekSmoothCell& cell) { return cell.low[1]; });
    return above == first ? nullptr : &*std::prev(above);
  }

  // Calls visit(patch, place) for what lies behind an end of a ridge, until it returns true. Returns whether it did, or
  // the ridge has come to a border of the surface. Where it runs along a border of patches, it may go on on either
  // side.
  template <class Visit>
  bool VisitBeyond(const PatchRidges& patch, size_t ridge, bool atEnd, double most, const Visit& visit) {
    for (const double way : kBeyond) {
      if (way > most) break;
      const Place beyond = patch.GetBeyond(ridge, atEnd, way * plane_.resolution);
      if (!FindCell(beyond)) return true;
      const Place end = patch.GetBeyond(ridge, atEnd, 0), along = beyond - end, across(-along[1] / way, along[0] / way);
      for (const double side : {0., -1., 1.}) {
        const VekSmoothCell* const cell = FindCell(beyond + across * side);
        if (!cell) continue;
        PatchRidges& next = Get(*cell);
        if (&next != &patch && visit(next, beyond)) return true;
      }
    }
    return false;
  }

  // Where a ridge cuts off the corner of a patch, nothing else may have told of it there.
  void GoOn() {
    std::vector<std::pair<PatchRidges*, size_t>> waiting;
    for (auto& [corner, patch] : ridges_)
      for (size_t i = 0; i < patch.GetNumberOfRidges(); ++i) waiting.emplace_back(&patch, i);
    while (!waiting.empty()) {
      VekMathInterruption::Check();
      const auto [patch, ridge] = waiting.back();
      waiting.pop_back();
      if (patch->IsClosed(ridge) || patch->IsAlongIsoLine(ridge)) continue;
      for (const bool atEnd : {false, true}) {
        const auto covers = [](const PatchRidges& next, const Place& beyond) { return next.Covers(beyond); };
        if (VisitBeyond(*patch, ridge, atEnd, kBeyond[0], covers)) continue;
        VisitBeyond(*patch, ridge, atEnd, kBeyond[1], [&](PatchRidges& next, const Place& beyond) {
          const size_t known = next.GetNumberOfRidges();
          if (!next.AddFrom(beyond, plane_.resolution)) return false;
          if (next.GetNumberOfRidges() > known) waiting.emplace_back(&next, known);
          return true;
        });
      }
    }
  }

  void DropNearlyReached() {
    std::vector<PatchRidges*> waiting;
    for (auto& [corner, patch] : ridges_) waiting.push_back(&patch);
    while (!waiting.empty()) {
      PatchRidges& patch = *waiting.back();
      waiting.pop_back();
      for (size_t i = patch.GetNumberOfRidges(); i-- > 0;) {
        std::vector<PatchRidges*> others;
        const auto goesOn = [&](bool atEnd) {
          return VisitBeyond(patch, i, atEnd, kBeyond[1], [&](PatchRidges& next, const Place& beyond) {
            others.push_back(&next);
            return next.GoesOn(beyond);
          });
        };
        if (patch.IsClosed(i) || (goesOn(false) && goesOn(true)) || patch.IsExact(i)) continue;
        goesOn(true);
        patch.Drop(i);
        waiting.insert(waiting.end(), others.begin(), others.end());
      }
    }
  }

  const VekReflectPlane& plane_;
  const bool isOpposite_;
  std::vector<VekSmoothCell> cells_;
  std::map<Corner, PatchRidges> ridges_;  // by the lowest corners of their patches
};

// Finds places on the curves of a patch along which the normal points along the light, or against it. There the light
// is at right angles to both slopes of the surface.
class LevelCurves {
 public:
  LevelCurves(const VekReflectPlane& plane, const VekSmoothCell& patch)
      : plane_(plane), patch_(patch), least_(plane.GetTouchSize()) {}

  void Find(std::vector<VekReflectTouch>& touches) {
    waiting_.push_back({{patch_.low[0], patch_.low[1]}, {patch_.high[0], patch_.high[1]}});
    while (!waiting_.empty()) {
      const Cell cell = waiting_.back();
      waiting_.pop_back();
      Treat(cell, touches);
    }
  }

 private:
  struct Cell {
    double low[2], high[2];
  };
  template <class T>
  struct Slopes {
    T values[2], turns[2][2];  // of either slope with the light, and how these change with u and v
  };

  template <class T>
  Slopes<T> Eval(const T& u, const T& v) const {
    T jet[18], light[3];
    plane_.shape->EvalJet(patch_.i, patch_.j, u, v, 2, jet);
    const std::optional<VekMathPoint>& eye = plane_.light.eye;
    for (int c = 0; c < 3; ++c) light[c] = eye ? jet[c] * -1. + (*eye)[c] : jet[c] * 0. + plane_.light.direction[c];
    const auto multiply = [&](const T* a, const T* b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; };
    Slopes<T> slopes;
    for (int k = 0; k < 2; ++k) {
      const T* const slope = jet + 3 * (1 + k);
      slopes.values[k] = multiply(slope, light);
      for (int i = 0; i < 2; ++i) {
        slopes.turns[k][i] = multiply(jet + 3 * (3 + k + i), light) * (k == i ? 2. : 1.);
        if (eye) slopes.turns[k][i] = slopes.turns[k][i] - multiply(slope, jet + 3 * (1 + i));
      }
    }
    return slopes;
  }

  void Treat(const Cell& cell, std::vector<VekReflectTouch>& touches) {
    constexpr double kNoise = 1e-10;
    double middle[2], half[2], sizes[2];
    for (int k = 0; k < 2; ++k) {
      middle[k] = 0.5 * (cell.low[k] + cell.high[k]), half[k] = 0.5 * (cell.high[k] - cell.low[k]);
      sizes[k] = 2 * half[k] * plane_.speed[k];
    }
    const Slopes<Interval> all = Eval(Interval(cell.low[0], cell.high[0]), Interval(cell.low[1], cell.high[1]));
    const Slopes<double> there = Eval(middle[0], middle[1]);
    const auto getLargest = [](const Interval& x) { return std::max(std::fabs(x.GetMin()), std::fabs(x.GetMax())); };
    const double distance = plane_.light.eye ? plane_.EvalPoint(middle).DistanceTo(*plane_.light.eye) : 1;
    for (int k = 0; k < 2; ++k) {
      const double slack = kNoise * plane_.speed[k] * distance,
                   reach = half[0] * getLargest(all.turns[k][0]) + half[1] * getLargest(all.turns[k][1]);
      if (std::fabs(there.values[k]) > reach + slack || !all.values[k].Contains(0, slack)) return;
    }
    // Where nothing changes along an unknown, lines run along it: it is not halved.
    for (int i = 0; i < 2; ++i)
      if (getLargest(all.turns[0][i]) * 2 * half[i] <= kNoise * plane_.speed[0] * distance &&
          getLargest(all.turns[1][i]) * 2 * half[i] <= kNoise * plane_.speed[1] * distance)
        sizes[i] = 0;
    // A slope that changes all over the piece vanishes on one curve. The other one does so all along it, or nearly
    // nowhere.
    for (int k = 0; k < 2; ++k)
      for (int i = 0; i < 2; ++i)
        if (!all.turns[k][i].Contains(0) && JudgeCurve(cell, k, i, touches)) return;
    if (std::max(sizes[0], sizes[1]) <= least_) {
      touches.push_back({patch_, {middle[0], middle[1]}, std::hypot(sizes[0], sizes[1])});
      return;
    }
    const int k = sizes[0] >= sizes[1] ? 0 : 1;
    Cell parts[2] = {cell, cell};
    parts[0].high[k] = parts[1].low[k] = std::lerp(cell.low[k], cell.high[k], VekReflectPlane::kHalf);
    waiting_.push_back(parts[0]), waiting_.push_back(parts[1]);
  }

  // Looks at the curve on which slope k vanishes, where it crosses lines along unknown i. False when it crosses none.
  bool JudgeCurve(const Cell& cell, int k, int i, std::vector<VekReflectTouch>& touches) {
    constexpr int kSteps = 8;
    bool isCrossed = false;
    for (const double share : {0.4871, 0.1371, 0.8293}) {
      double x[2];
      x[1 - i] = std::lerp(cell.low[1 - i], cell.high[1 - i], share);
      const auto eval = [&](double at) {
        x[i] = at;
        return Eval(x[0], x[1]);
      };
      if (eval(cell.low[i]).values[k] * eval(cell.high[i]).values[k] > 0) continue;
      double at = 0.5 * (cell.low[i] + cell.high[i]);
      for (int step = 0; step < kSteps; ++step) {
        const Slopes<double> there = eval(at);
        at = std::clamp(at - there.values[k] / there.turns[k][i], cell.low[i], cell.high[i]);
      }
      x[i] = at;
      isCrossed = true;
      const double error = GetAngleError(plane_, patch_, x, std::cos(plane_.light.angle));
      if (error > plane_.tolerance.AngleEpsilon()) continue;
      touches.push_back({patch_, {x[0], x[1]}, 0});
      if (error <= VekReflectPlane::kSameAngle) break;
    }
    return isCrossed;
  }

  const VekReflectPlane& plane_;
  const VekSmoothCell& patch_;
  const double least_;  // size of pieces that are not halved
  std::vector<Cell> waiting_;
};

}  // namespace

std::vector<VekReflectTrack> VekFollowReflectRidges(const VekReflectPlane& plane, bool isOpposite,
                                                    const std::vector<VekReflectTouch>& touches) {
  return SurfaceRidges(plane, isOpposite).Follow(touches);
}

std::vector<VekReflectTouch> VekFindLevelCurves(const VekReflectPlane& plane,
                                                const std::vector<VekSmoothCell>& patches) {
  std::vector<VekReflectTouch> touches;
  for (const VekSmoothCell& patch : patches) {
    VekMathInterruption::Check();
    LevelCurves(plane, patch).Find(touches);
  }
  return touches;
}
