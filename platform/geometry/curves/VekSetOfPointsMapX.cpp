#include "VekSetOfPointsMapX.h"

#include <algorithm>
#include <cmath>

#include "VekCrvContAnalysis.h"
#include "VekCurve.h"
#include "VekFindFoot.h"
#include "VekFollowEdgeCurves.h"
#include "VekGeometricObjectsInputError.h"
#include "VekMathSetOfPointsND.h"
#include "VekSpreadOverArcs.h"
#include "VekTolerance.h"

namespace {
constexpr double kSameParam = 1e-12;  // relative; reference values closer than this are one

VekCrvLimits Ordered(const VekCrvParam& a, const VekCrvParam& b) {
  return b < a ? VekCrvLimits(b, a) : VekCrvLimits(a, b);
}

// Where the tangent vector jumps, strictly between two parameters.
std::vector<double> FindBreaks(const VekCurve* curve, double a, double b) {
  curve = VekFollowEdgeCurves(curve);
  VekCrvContAnalysis analysis(curve, Ordered(curve->CreateParam(a), curve->CreateParam(b)));
  analysis.SetOrder(2);
  analysis.SetTolerance(curve->GetToleranceObject().Epsg());
  analysis.Run();
  std::vector<double> breaks;
  for (int i = 0; i < analysis.GetNumberOfDiscontinuities(); ++i) {
    VekCrvParam param;
    analysis.GetDiscontinuity(i, param);
    breaks.push_back(param.GetParam());
  }
  return breaks;
}

}  // namespace

VekSetOfPointsMapX::VekSetOfPointsMapX(VekCurve* ref, const VekCrvParam& refStart, const VekCrvParam& refEnd,
                                       VekCurve* curve, const VekCrvParam& start, const VekCrvParam& end, double gap,
                                       const VekMathSetOfPointsND* pairs, int mode)
    : VekMapX(ref, Ordered(refStart, refEnd), curve, Ordered(start, end), gap, 1) {
  if (pairs) Take(*pairs, mode);
  // The ends belong together; the pairs may stop short of them.
  const double near = 1e-9 * std::fabs(refEnd - refStart);
  for (const auto& [t, w] : {std::pair(refStart.GetParam(), start.GetParam()), {refEnd.GetParam(), end.GetParam()}}) {
    const auto next = std::lower_bound(pairs_.begin(), pairs_.end(), t,
                                       [](const Pair& pair, double value) { return pair.t < value; });
    const bool isKnown =
        (next != pairs_.end() && next->t - t <= near) || (next != pairs_.begin() && t - next[-1].t <= near);
    if (!isKnown) pairs_.insert(next, {t, w, 0});
  }
  Complete();
}

VekSetOfPointsMapX::VekSetOfPointsMapX(VekCurve* ref, const VekCrvLimits& onRef, VekCurve* curve,
                                       const VekCrvLimits& onCurve, double gap, const VekMathSetOfPointsND* pairs,
                                       int mode)
    : VekMapX(ref, onRef, curve, onCurve, gap, 1) {
  if (pairs) Take(*pairs, mode);
  if (pairs_.size() < 2) {
    // Ends alone: low to low. One pair fixes nothing more.
    pairs_ = {{GetMadeLimits(0).GetLowParam(), GetMadeLimits(1).GetLowParam(), 0},
              {GetMadeLimits(0).GetHighParam(), GetMadeLimits(1).GetHighParam(), 0}};
  }
  Complete();
}

VekSetOfPointsMapX::VekSetOfPointsMapX(VekCurve* ref, const VekCrvLimits& onRef, VekCurve* curve,
                                       const VekCrvLimits& onCurve, std::vector<Pair> pairs)
    : VekMapX(ref, onRef, curve, onCurve, 0, 1), pairs_(std::move(pairs)) {}

void VekSetOfPointsMapX::Take(const VekMathSetOfPointsND& pairs, int mode) {
  if (pairs.GetDimension() < 2) VekGeometricObjectsInputError::Raise("A mapping needs pairs of parameters");
  std::vector<Pair> taken;
  for (int i = 0; i < pairs.GetNumberOfPoints(); ++i) {
    if (!std::isfinite(pairs[i][0]) || !std::isfinite(pairs[i][1]))
      VekGeometricObjectsInputError::Raise("A pair of parameters is not finite");
    taken.push_back({pairs[i][0], pairs[i][1], 0});
  }
  if (taken.size() > 1 && taken.back().t < taken.front().t) std::reverse(taken.begin(), taken.end());
  if (mode) std::stable_sort(taken.begin(), taken.end(), [](const Pair& a, const Pair& b) { return a.t < b.t; });
  pairs_.clear();
  const double near = taken.empty() ? 0 : kSameParam * std::max(std::fabs(taken.front().t), std::fabs(taken.back().t));
  for (const Pair& pair : taken)
    if (pairs_.empty() || pair.t > pairs_.back().t + near) pairs_.push_back(pair);
}

void VekSetOfPointsMapX::Set(const VekMathSetOfPointsND& pairs, int mode) {
  const std::vector<Pair> before(pairs_);
  // Pairs are given as the mapping stands: an inverted one stores them the other way round.
  if (IsInverted()) {
    VekMathSetOfPointsND swapped(2, pairs.GetNumberOfPoints());
    for (int i = 0; i < pairs.GetNumberOfPoints(); ++i) {
      const double row[2] = {pairs[i][1], pairs[i][0]};
      swapped.AddPoint(row);
    }
    Take(swapped, mode);
  } else {
    Take(pairs, mode);
  }
  if (pairs_.size() < 2) {
    pairs_ = before;
    VekGeometricObjectsInputError::Raise("A mapping needs two pairs of parameters");
  }
  Complete();
}

void VekSetOfPointsMapX::Complete() {
  if (pairs_.size() < 2) VekGeometricObjectsInputError::Raise("A mapping needs two pairs of parameters");
  const double first = pairs_.front().w, last = pairs_.back().w;
  orientation_ = last > first ? 1 : last < first ? -1 : 0;
  PairBreaks();
  for (size_t i = 0; i < pairs_.size(); ++i) pairs_[i].slope = ComputeSlope(i);
  Refine();
}

double VekSetOfPointsMapX::GetWayBesideBreaks() const {
  const double start = pairs_.front().t, end = pairs_.back().t;
  return 1e-10 * std::max({std::fabs(start), std::fabs(end), end - start});
}

// Where the speed of one of the curves jumps, the slope of the mapping jumps too. Two pairs close to each other keep
// the slopes of both sides.
void VekSetOfPointsMapX::PairBreaks() {
  VekCurve *const ref = GetMadeRef(), *const curve = GetMadeCurve();
  if (!ref || !curve || orientation_ == 0) return;
  const double start = pairs_.front().t, end = pairs_.back().t;
  std::vector<double> onRef = FindBreaks(ref, start, end),
                      onCurve = FindBreaks(curve, pairs_.front().w, pairs_.back().w);
  if (onRef.empty() && onCurve.empty()) return;
  if (orientation_ < 0) std::reverse(onCurve.begin(), onCurve.end());
  const double sense = orientation_, aside = GetWayBesideBreaks();
  const double allowed = std::max(gap_, ref->GetToleranceObject().Resolution());
  const double noise = ref->GetToleranceObject().Epsg(), exact = ref->GetToleranceObject().MinLength();
  const auto at = [](const VekCurve* on, double t) { return on->EvalPoint(on->CreateParam(t)); };
  // Breaks of both curves that the gap makes one belong together; others are carried over to the other curve. Where the
  // curves pass one place several times, the first break there that is left has its turn.
  std::vector<Pair> breaks;
  for (const double t : onRef) {
    const auto next =
        std::upper_bound(pairs_.begin() + 1, pairs_.end() - 1, t, [](double x, const Pair& p) { return x < p.t; });
    const Pair &a = next[-1], &b = *next;
    const VekMathPoint point = at(ref, t);
    double distance = 0;
    auto same = onCurve.end();
    for (auto other = onCurve.begin(); other != onCurve.end(); ++other)
      if (const double d = at(curve, *other).DistanceTo(point);
          (same == onCurve.end() ? d <= allowed : d < distance - noise) && (*other - a.w) * (*other - b.w) <= 0)
        same = other, distance = d;
    double w;
    if (same != onCurve.end())
      w = *same, onCurve.erase(same);
    else
      w = VekFindFoot(*curve, point, a.w + (b.w - a.w) * (t - a.t) / (b.t - a.t), a.w, b.w, exact);
    breaks.push_back({t, w, 0});
  }
  for (const double w : onCurve) {
    const auto next = std::upper_bound(pairs_.begin() + 1, pairs_.end() - 1, w,
                                       [&](double x, const Pair& p) { return (x - p.w) * sense < 0; });
    const Pair &a = next[-1], &b = *next;
    if (a.w == b.w) continue;
    const double guess = a.t + (b.t - a.t) * (w - a.w) / (b.w - a.w);
    breaks.push_back({VekFindFoot(*ref, at(curve, w), guess, a.t, b.t, exact), w, 0});
  }
  // A given pair so near to a break adds nothing.
  const auto isNear = [&](const VekCurve* on, double a, double b) {
    const double apart = std::fabs(a - b), resolution = on->GetToleranceObject().Resolution();
    return apart <= 4 * aside || (apart <= resolution && at(on, a).DistanceTo(at(on, b)) <= resolution);
  };
  std::erase_if(pairs_, [&](const Pair& p) {
    return p.t > start && p.t < end && std::any_of(breaks.begin(), breaks.end(), [&](const Pair& found) {
             return isNear(ref, p.t, found.t) || isNear(curve, p.w, found.w);
           });
  });
  for (const Pair& found : breaks) {
    if (found.t - start <= 4 * aside || end - found.t <= 4 * aside) continue;
    const auto next =
        std::upper_bound(pairs_.begin(), pairs_.end(), found.t, [](double x, const Pair& p) { return x < p.t; });
    Pair sides[2];
    for (const int i : {0, 1}) {
      const double step = i ? aside : -aside;
      const VekMathVector a = ref->EvalFirstDeriv(ref->CreateParam(found.t + step));
      const VekMathVector b = curve->EvalFirstDeriv(curve->CreateParam(found.w + step * sense));
      sides[i] = {found.t + step, found.w + step * sense * std::fabs(a * b) / b.SquareNorm(), 0};
    }
    if ((sides[0].w - next[-1].w) * sense > 0 && (sides[1].w - sides[0].w) * sense > 0 &&
        (next->w - sides[1].w) * sense > 0)
      pairs_.insert(next, sides, sides + 2);
  }
}

double VekSetOfPointsMapX::ComputeSlope(size_t i) const {
  const auto chord = [&](size_t k) { return (pairs_[k + 1].w - pairs_[k].w) / (pairs_[k + 1].t - pairs_[k].t); };
  const bool isEnd = i == 0 || i + 1 == pairs_.size();
  const double before = chord(i > 0 ? i - 1 : 0), after = isEnd ? before : chord(i);
  double slope = 0.5 * (before + after);
  if (GetMadeRef() && GetMadeCurve()) {
    // Where both curves run the same way, the ratio of their speeds.
    const VekMathVector a = GetMadeRef()->EvalFirstDeriv(GetMadeRef()->CreateParam(pairs_[i].t));
    const VekMathVector b = GetMadeCurve()->EvalFirstDeriv(GetMadeCurve()->CreateParam(pairs_[i].w));
    const double speed = b.SquareNorm();
    if (speed > 0 && std::isfinite((a * b) / speed)) slope = (a * b) / speed;
  }
  // Monotone like the pairs: never against either chord, never steeper than three times the flatter one.
  const double sense = before > 0 || after > 0 ? 1 : -1;
  const double limit = before * after <= 0 ? 0 : 3 * std::min(std::fabs(before), std::fabs(after));
  slope = sense * std::clamp(slope * sense, 0., limit);
  // At the ends the mapping goes on as a line, which must not stand still.
  return isEnd && std::fabs(slope) < 1e-3 * std::fabs(before) ? before : slope;
}

// Splits the intervals inside which the curves are farther apart than at their ends.
void VekSetOfPointsMapX::Refine() {
  VekCurve *const ref = GetMadeRef(), *const curve = GetMadeCurve();
  if (!ref || !curve || orientation_ == 0) return;
  const VekTolerance& tolerance = ref->GetToleranceObject();
  const auto measure = [&](double t, double w) {
    return ref->EvalPoint(ref->CreateParam(t)).DistanceTo(curve->EvalPoint(curve->CreateParam(w)));
  };
  struct State {
    double distance;
    bool isOpen;  // whether the interval that starts here is to be looked at
  };
  std::vector<State> states;
  for (const Pair& pair : pairs_) states.push_back({measure(pair.t, pair.w), true});
  // Not between the sides of a break. Curves that are faster than their parameters go far on a short way.
  const double least = std::min(tolerance.Epsg(), 4 * GetWayBesideBreaks());
  const double allowed = std::max(gap_, tolerance.Resolution());
  const std::vector<double> inArcs =
      VekFindPlacesInArcs(*ref, Ordered(ref->CreateParam(pairs_.front().t), ref->CreateParam(pairs_.back().t)));
  constexpr double kPlaces[] = {0.35, 0.7};  // where neither an even nor an odd error vanishes
  constexpr int kPasses = 16;
  constexpr size_t kFewPairs = 4096, kGrowth = 4;
  const size_t mostPairs = std::max(kFewPairs, kGrowth * pairs_.size());
  for (int pass = 0; pass < kPasses && pairs_.size() < mostPairs; ++pass) {
    std::vector<Pair> pairs;
    std::vector<State> next;
    for (size_t i = 0; i < pairs_.size(); ++i) {
      const Pair& a = pairs_[i];
      pairs.push_back(a), next.push_back({states[i].distance, false});
      if (!states[i].isOpen || i + 1 == pairs_.size()) continue;
      const Pair& b = pairs_[i + 1];
      if (b.t - a.t <= least) continue;
      double t = 0, w = 0, apart = -1;
      for (const double ratio : kPlaces) {
        const double x = a.t + ratio * (b.t - a.t), y = Map(x, 0).w;
        if (const double d = measure(x, y); d > apart) t = x, w = y, apart = d;
      }
      // Given pairs need not be feet: between two that lie farther apart than allowed, feet would make the mapping
      // stagger.
      const double usual = 1.1 * std::max(states[i].distance, states[i + 1].distance) + tolerance.Epsg();
      // A curve may run at another speed in one of many arcs.
      for (auto arc = std::upper_bound(inArcs.begin(), inArcs.end(), a.t); arc != inArcs.end() && *arc < b.t; ++arc)
        if (apart <= usual) {
          const double y = Map(*arc, 0).w, d = measure(*arc, y);
          if (d > std::max(allowed, usual)) t = *arc, w = y, apart = d;
        }
      if (apart <= usual) continue;
      // The slope at an end may hold for a very short way only, as where a corner was made smooth.
      if (const double even = a.w + (b.w - a.w) * (t - a.t) / (b.t - a.t); measure(t, even) < apart) w = even;
      const VekMathPoint point = ref->EvalPoint(ref->CreateParam(t));
      const double x = VekFindFoot(*curve, point, w, a.w, b.w, tolerance.MinLength()), nearest = measure(t, x);
      // A pair that gains nothing is none: the curves lie that far apart.
      if (!(x > std::min(a.w, b.w) && x < std::max(a.w, b.w) && nearest < apart - 0.05 * tolerance.Epsg())) continue;
      next.back().isOpen = true;
      pairs.push_back({t, x, 0}), next.push_back({nearest, true});
    }
    if (pairs.size() == pairs_.size()) return;
    pairs_.swap(pairs), states.swap(next);
    for (size_t i = 0; i < pairs_.size(); ++i)
      if (states[i].isOpen || (i > 0 && states[i - 1].isOpen)) pairs_[i].slope = ComputeSlope(i);
  }
}

void VekSetOfPointsMapX::GetDataRange(double& low, double& high) const {
  low = pairs_.front().t, high = pairs_.back().t;
}

VekMapX::Value VekSetOfPointsMapX::Map(double t, int) const {
  if (!(t > pairs_.front().t)) {  // also what is no number
    const Pair& end = pairs_.front();
    return {end.w + end.slope * (t - end.t), end.slope, 0};
  }
  if (t >= pairs_.back().t) {
    const Pair& end = pairs_.back();
    return {end.w + end.slope * (t - end.t), end.slope, 0};
  }
  const auto next =
      std::upper_bound(pairs_.begin(), pairs_.end(), t, [](double x, const Pair& pair) { return x < pair.t; });
  const Pair &a = next[-1], &b = *next;
  if (t == a.t) return {a.w, a.slope, 0};
  const double h = b.t - a.t, x = (t - a.t) / h, chord = (b.w - a.w) / h;
  const double c2 = 3 * chord - 2 * a.slope - b.slope, c3 = a.slope + b.slope - 2 * chord;  // times h
  return {a.w + h * x * (a.slope + x * (c2 + x * c3)), a.slope + x * (2 * c2 + 3 * x * c3), (2 * c2 + 6 * x * c3) / h};
}

double VekSetOfPointsMapX::MapBack(double w) const {
  if (orientation_ == 0) return pairs_.front().t;
  const double sense = orientation_;
  const Pair &first = pairs_.front(), &last = pairs_.back();
  if ((w - first.w) * sense <= 0) return first.slope != 0 ? first.t + (w - first.w) / first.slope : first.t;
  if ((w - last.w) * sense >= 0) return last.slope != 0 ? last.t + (w - last.w) / last.slope : last.t;
  // The first interval that passes the value; a sequence that turns back has several.
  auto next = pairs_.begin() + 1;
  if (std::is_sorted(pairs_.begin(), pairs_.end(),
                     [&](const Pair& a, const Pair& b) { return (a.w - b.w) * sense < 0; }))
    next = std::lower_bound(next, pairs_.end(), w, [&](const Pair& a, double x) { return (a.w - x) * sense < 0; });
  else
    while ((next->w - w) * sense < 0) ++next;
  if (next->w == w) return next->t;
  const double a = next[-1].t, b = next->t;
  return MapBackBetween(w, a, b, a + (b - a) * ((w - next[-1].w) / (next->w - next[-1].w)), sense);
}

VekMathSetOfPointsND* VekSetOfPointsMapX::CreateMathSetOfPointsND() const {
  auto* set = new VekMathSetOfPointsND(2, static_cast<int>(pairs_.size()));
  const bool reverse = IsInverted() && orientation_ < 0;  // the first column increases
  for (size_t i = 0; i < pairs_.size(); ++i) {
    const Pair& pair = pairs_[reverse ? pairs_.size() - 1 - i : i];
    const double row[2] = {IsInverted() ? pair.w : pair.t, IsInverted() ? pair.t : pair.w};
    set->AddPoint(row);
  }
  return set;
}

void VekSetOfPointsMapX::GetOrientationValidated(int& onRef, int& onCurve) const {
  int up = 0, down = 0;
  for (size_t i = 0; i + 1 < pairs_.size(); ++i)
    up += pairs_[i + 1].w > pairs_[i].w, down += pairs_[i + 1].w < pairs_[i].w;
  const int steps = static_cast<int>(pairs_.size()) - 1, sense = up == steps ? 1 : down == steps ? -1 : 0;
  onRef = 1, onCurve = sense;
  if (IsInverted() && sense == 0) onRef = 0, onCurve = 1;
}

VekMapX* VekSetOfPointsMapX::Duplicate() const { return new VekSetOfPointsMapX(*this); }
