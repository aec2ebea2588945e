#include "VekContactProfile.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "VekBisect.h"
#include "VekCrvLimits.h"
#include "VekCurve.h"
#include "VekFindFoot.h"

static constexpr int kHighestOrder = 7;     // of the power of the way as which the gap of a contact grows
static constexpr double kRounding = 1e-14;  // of sizes and of directions

VekContactProfile::VekContactProfile(const VekCurve& first, const VekCurve& second, const double start[2],
                                     const double end[2])
    : curve_{&first, &second}, low_(std::min(start[1], end[1])), high_(std::max(start[1], end[1])) {
  double guess = start[1];
  for (int i = 0; i < kSamples; ++i) {
    const double ratio = double(i) / (kSamples - 1);
    places_[i] = Look(start[0] + ratio * (end[0] - start[0]), guess);
    // The curves may run at different speeds: so the last step gives a better guess than the whole stretch.
    const double step = i > 0 ? places_[i].on[1] - places_[i - 1].on[1] : (end[1] - start[1]) / (kSamples - 1);
    guess = std::clamp(places_[i].on[1] + step, low_, high_);
  }
  Judge();
}

// The second curve's nearest place about a guess.
VekContactProfile::Place VekContactProfile::Look(double onFirst, double guess) const {
  VekMathPoint point[2];
  VekMathVector along[2], bend;
  curve_[0]->Eval(curve_[0]->CreateParam(onFirst), VekCrvEvalCommand::EvalUpToFirstDerivative, &point[0], &along[0]);
  const double noise =
      4 * kRounding * std::max({std::fabs(point[0][0]), std::fabs(point[0][1]), std::fabs(point[0][2])});
  double at;
  const auto descend = [&](double from) {
    at = from;
    constexpr int kMostSteps = 20;
    for (int i = 0; i < kMostSteps; ++i) {
      curve_[1]->Eval(curve_[1]->CreateParam(at), VekCrvEvalCommand::EvalUpToSecondDerivative, &point[1], &along[1],
                      &bend);
      const VekMathVector gap = point[0] - point[1];
      const double square = along[1].SquareNorm(), convex = square - gap * bend;
      if (!(std::sqrt(square) * (high_ - low_) > noise)) break;  // stands still: its direction is only rounding
      const double next = std::clamp(at + gap * along[1] / (convex > 0.5 * square ? convex : square), low_, high_);
      const bool isDone = std::fabs(next - at) <= 1e-15 * (std::fabs(at) + high_ - low_);
      at = next;
      if (isDone) break;
    }
  };
  descend(guess);
  const double apart = point[0].DistanceTo(point[1]);
  if (apart > noise && VekStandsStill(along[1], high_ - low_, apart))
    descend(VekFindFoot(*curve_[1], point[0], guess, low_, high_, noise));
  const VekMathVector gap = point[0] - point[1];
  const double speed[2] = {along[0].Norm(), along[1].Norm()};
  VekMathVector slope;
  if (speed[0] > 0 && speed[1] > 0) {
    slope = along[0] / speed[0];
    const VekMathVector other = along[1] / speed[1];
    slope = slope - other * (slope * other);
  }
  return {{onFirst, at}, gap, slope};
}

void VekContactProfile::Judge() {
  const Place* widest = &places_[0];
  const Place* steepest = &places_[0];
  double size = 0;
  for (const Place& place : places_) {
    if (place.gap.SquareNorm() > widest->gap.SquareNorm()) widest = &place;
    if (place.slope.SquareNorm() > steepest->slope.SquareNorm()) steepest = &place;
    const VekMathPoint at = curve_[0]->EvalPoint(curve_[0]->CreateParam(place.on[0]));
    size = std::max({size, std::fabs(at[0]), std::fabs(at[1]), std::fabs(at[2])});
  }
  noise_ = kRounding * size;
  if (widest->gap.Norm() <= 4 * noise_) return;
  if (HasSharedPart(static_cast<int>(widest - places_))) return;
  // Curves that keep their distance, or change it evenly, do not touch. At the ends of the stretch corners may change
  // it.
  constexpr double kEven = 1e-3;
  constexpr int kFirst = 1, kLast = kSamples - 2;
  const double usual = places_[kSamples / 2].gap.Norm(), change = std::max(4 * noise_, kEven * usual),
               start = places_[kFirst].gap.Norm(), end = places_[kLast].gap.Norm();
  bool isEven = true;
  for (int i = kFirst; i <= kLast; ++i)
    isEven = isEven &&
             std::fabs(places_[i].gap.Norm() - std::lerp(start, end, double(i - kFirst) / (kLast - kFirst))) <= change;
  if (isEven) return;
  across_ = widest->gap / widest->gap.Norm();
  double bends[kSamples - 2], most = 0;
  for (int i = 1; i + 1 < kSamples; ++i) {
    bends[i - 1] = (places_[i - 1].gap - places_[i].gap * 2 + places_[i + 1].gap) * across_;
    most = std::max(most, std::fabs(bends[i - 1]));
  }
  // Where most of the curves keep their distance, even a slow parting shows as a bend.
  constexpr double kShare = 1e-3;
  const double least = std::max(8 * noise_, kShare * most);
  if (most <= least) return;
  int changes = 0;
  double last = 0;
  for (const double bend : bends) {
    if (std::fabs(bend) <= least) continue;
    if (last * bend < 0) ++changes;
    last = bend;
  }
  isContact_ = changes <= 1;
}

// Curves that run together and then part gently look like a contact from afar. But from a contact the gap grows at
// once: as a power of the way, the seventh at most, it can't stay so small over a part of the stretch, or keep so even,
// and be so wide elsewhere.
bool VekContactProfile::HasSharedPart(int widest) const {
  const double most = places_[widest].gap.Norm();
  for (int from = 0; from + 2 < kSamples; ++from) {
    double within = places_[from].gap.Norm(), change = 0;
    for (int to = from + 1; to < kSamples; ++to) {
      if (from <= widest && widest <= to) break;
      within = std::max(within, places_[to].gap.Norm());
      change = std::max(change, (places_[to].gap - places_[from].gap).Norm());
      if (to - from < 2) continue;
      // The least that a contact anywhere in this part would leave at its ends.
      const double share = 0.5 * (to - from) / std::max(widest - from, to - widest);
      if (std::min(within, change) <= std::max(4 * noise_, most * std::pow(share, kHighestOrder))) return true;
    }
  }
  return false;
}

// Where a value changes its sign between two places.
template <class Value>
void VekContactProfile::FindChange(Place from, Place to, const Value& value, double& onFirst, double& onSecond) const {
  constexpr int kMostHalvings = 60;
  for (int i = 0; i < kMostHalvings; ++i) {
    const double middle = 0.5 * (from.on[0] + to.on[0]);
    if (middle == from.on[0] || middle == to.on[0]) break;
    const Place between = Look(middle, 0.5 * (from.on[1] + to.on[1]));
    (value(between) * value(from) > 0 ? from : to) = between;
  }
  onFirst = 0.5 * (from.on[0] + to.on[0]), onSecond = 0.5 * (from.on[1] + to.on[1]);
}

bool VekContactProfile::FindContact(double& onFirst, double& onSecond) const {
  // At an end of the stretch the sides may depend on rounding alone.
  for (const Place* end : {&places_[0], &places_[kSamples - 1]})
    if (end->gap.Norm() <= 4 * noise_ && end->slope.Norm() <= 4 * kRounding) {
      onFirst = end->on[0], onSecond = end->on[1];
      return true;
    }
  // The side to which the curves part before and behind the contact: their directions agree at the contact. At a flat
  // crossing the gap changes its side instead.
  const auto slopeAt = [&](const Place& place) { return place.slope * across_; };
  const auto gapAt = [&](const Place& place) { return place.gap * across_; };
  const bool turns = slopeAt(places_[0]) * slopeAt(places_[kSamples - 1]) < 0;
  if (!turns && !(gapAt(places_[0]) * gapAt(places_[kSamples - 1]) < 0)) return false;
  const auto value = [&](const Place& place) { return turns ? slopeAt(place) : gapAt(place); };
  Place from = places_[0], to = places_[kSamples - 1];
  for (int i = 1; i + 1 < kSamples; ++i)
    if (value(places_[i]) * value(from) > 0)
      from = places_[i];
    else {
      to = places_[i];
      break;
    }
  FindChange(from, to, value, onFirst, onSecond);
  return true;
}

bool VekContactProfile::HasTwoCrossings() const {
  int changes = 0;
  double last = 0;
  for (const Place& place : places_) {
    const double gap = place.gap * across_;
    if (std::fabs(gap) <= 4 * noise_) continue;
    if (last * gap < 0) ++changes;
    last = gap;
  }
  return changes > 1;
}

bool VekContactProfile::IsCrossing() const {
  constexpr double kEvenly = 0.1;  // of the change
  // The gap turns with the curves, so its direction tells only whether they have changed sides since the last place.
  double gaps[kSamples], nearest = HUGE_VAL;
  for (int i = 0, side = 1; i < kSamples; ++i) {
    if (HasCrossedBefore(i)) side = -side;
    gaps[i] = side * places_[i].gap.Norm();
    nearest = std::min(nearest, std::fabs(gaps[i]));
  }
  const double change = gaps[kSamples - 1] - gaps[0], most = kEvenly * std::fabs(change);
  for (int i = 0; i < kSamples; ++i)
    if (std::fabs(gaps[i] - gaps[0] - change * (double(i) / (kSamples - 1))) > most) return false;
  return most > noise_ && nearest <= most;
}

bool VekContactProfile::FindCrossing(double& onFirst, double& onSecond) const {
  for (int i = 1; i < kSamples; ++i) {
    if (!HasCrossedBefore(i)) continue;
    const VekMathVector side = places_[i - 1].gap;
    FindChange(
        places_[i - 1], places_[i], [&](const Place& place) { return place.gap * side; }, onFirst, onSecond);
    return true;
  }
  return false;
}

bool VekContactProfile::FindNearerEnd(double& onFirst, double& onSecond) const {
  const Place &start = places_[0], &end = places_[kSamples - 1];
  const Place& nearer = start.gap.SquareNorm() <= end.gap.SquareNorm() ? start : end;
  onFirst = nearer.on[0], onSecond = nearer.on[1];
  return nearer.gap.Norm() <= 4 * noise_;
}

static void Sharpen(const VekCurve* const curves[2], const double low[2], const double high[2], double tolerance,
                    double on[2]) {
  VekMathPoint point[2];
  VekMathVector along[2];
  const auto look = [&](const double at[2]) {
    for (int i = 0; i < 2; ++i)
      curves[i]->Eval(curves[i]->CreateParam(at[i]), VekCrvEvalCommand::EvalUpToFirstDerivative, &point[i], &along[i]);
  };
  look(on);
  const double speed[2] = {along[0].Norm(), along[1].Norm()};
  constexpr double kFlat = 1e-3;  // radians
  // Where a curve all but stands still, as at ends of drawings, its tangent leads anywhere.
  for (const int i : {0, 1})
    if (!(speed[i] * (high[i] - low[i]) > tolerance)) return;
  if ((along[0] ^ along[1]).Norm() > kFlat * speed[0] * speed[1]) return;
  const double sense = along[0] * along[1] < 0 ? -1 : 1;
  // Wide enough for the curves to part by more than rounding on both sides, and not much wider.
  constexpr double kApart = 0.05, kGrowth = 2;
  double ends[2][2];
  for (const int side : {0, 1}) {
    const double bound = side ? high[0] : low[0];
    double reach = tolerance;
    while (true) {
      double at[2] = {on[0] + (side ? 1 : -1) * reach / speed[0], on[1] + (side ? 1 : -1) * sense * reach / speed[1]};
      const bool isEnd = side ? at[0] >= bound : at[0] <= bound;
      if (isEnd) at[0] = bound;
      for (int i = 0; i < 2; ++i) at[i] = std::clamp(at[i], low[i], high[i]);
      look(at);
      const auto goToFoot = [&](int i) {
        for (int step = 0; step < 4; ++step) {
          const double square = along[i].SquareNorm();
          if (!(square > 0)) break;
          at[i] = std::clamp(at[i] + (point[1 - i] - point[i]) * along[i] / square, low[i], high[i]);
          look(at);
        }
      };
      goToFoot(1);
      const bool isEndOfSecond = at[1] == low[1] || at[1] == high[1];
      if (isEndOfSecond) goToFoot(0);
      ends[side][0] = at[0], ends[side][1] = at[1];
      if (isEnd || isEndOfSecond || point[0].DistanceTo(point[1]) > kApart * tolerance) break;
      reach *= kGrowth;
    }
  }
  if (!(ends[0][0] < ends[1][0]) || ends[0][1] == ends[1][1]) return;
  const VekContactProfile profile(*curves[0], *curves[1], ends[0], ends[1]);
  double at[2];
  if (!profile.IsContact() || profile.HasTwoCrossings()) return;
  if (profile.FindContact(at[0], at[1]) || profile.FindNearerEnd(at[0], at[1])) on[0] = at[0], on[1] = at[1];
}

void VekSharpenContact(const VekCurve* const curves[2], const VekCrvLimits limits[2], double tolerance,
                       VekCrvParam* const on[2]) {
  double low[2], high[2], at[2];
  for (int i = 0; i < 2; ++i) {
    // Beyond an end of its arc a curve may turn.
    const VekCrvLimits arc = curves[i]->GetArcLimits(on[i]->GetArc());
    if (arc.IsEmpty()) return;
    at[i] = on[i]->GetParam();
    low[i] = std::min(at[i], std::max(arc.GetLowParam(), limits[i].GetLowParam()));
    high[i] = std::max(at[i], std::min(arc.GetHighParam(), limits[i].GetHighParam()));
  }
  const double before[2] = {at[0], at[1]};
  Sharpen(curves, low, high, tolerance, at);
  for (int i = 0; i < 2; ++i)
    if (at[i] != before[i]) *on[i] = curves[i]->CreateParam(at[i]);
}

namespace {

// Extends a pair of places outwards, as far as the curves stay within the tolerance of each other and in their limits.
class Reach {
 public:
  Reach(const VekCurve* const curves[2], const VekCrvLimits limits[2], double tolerance)
      : curve_{curves[0], curves[1]}, square_(tolerance * tolerance), tolerance_(tolerance) {
    for (int i = 0; i < 2; ++i) {
      limits[i].GetExtremities(low_[i], high_[i]);
      // Over the closing point of a curve.
      if (high_[i] < low_[i]) curves[i]->GetMaxLimits().GetExtremities(low_[i], high_[i]);
    }
  }
  void Go(bool rises, double on[2]) const {
    const double bound = rises ? high_[0] : low_[0], longest = (high_[0] - low_[0]) / 64;
    const double speed = curve_[0]->EvalFirstDeriv(curve_[0]->CreateParam(on[0])).Norm();
    if (!(speed > 0)) return;
    double step = std::min(longest, tolerance_ / speed);
    while (on[0] != bound) {
      double next[2] = {rises ? std::min(bound, on[0] + step) : std::max(bound, on[0] - step), on[1]};
      if (next[0] == on[0]) return;
      if (Follow(on, next)) {
        on[0] = next[0], on[1] = next[1];
        step = std::min(longest, 2 * step);
        continue;
      }
      VekBisect<20>(on[0], next[0], [&](double w) {
        double middle[2] = {w, on[1]};
        const bool isFollowed = Follow(on, middle);
        if (isFollowed) on[0] = middle[0], on[1] = middle[1];
        return isFollowed;
      });
      return;
    }
  }

 private:
  // Finds the foot on the second curve from the last pair on.
  bool Follow(const double last[2], double next[2]) const {
    VekMathPoint point[2];
    VekMathVector along[2];
    curve_[0]->Eval(curve_[0]->CreateParam(next[0]), VekCrvEvalCommand::EvalUpToFirstDerivative, &point[0], &along[0]);
    constexpr int kMostSteps = 10;
    next[1] = last[1];
    for (int i = 0; i < kMostSteps; ++i) {
      curve_[1]->Eval(curve_[1]->CreateParam(next[1]), VekCrvEvalCommand::EvalUpToFirstDerivative, &point[1],
                      &along[1]);
      const double speed = along[1].SquareNorm();
      if (!(speed > 0)) return false;
      const double step = (point[0] - point[1]) * along[1] / speed, to = next[1] + step;
      if (step * step * speed <= 1e-12 * square_) return point[0].SquareDistanceTo(point[1]) <= square_;
      // Past its end the second curve has no foot; an end that lies on the first curve still counts.
      const double at = std::clamp(to, low_[1], high_[1]);
      if (at == next[1]) return false;
      next[1] = at;
    }
    return false;
  }

  const VekCurve* curve_[2];
  double low_[2], high_[2], square_, tolerance_;
};

}  // namespace

void VekContactProfile::FindReach(const VekCurve* const curves[2], const VekCrvLimits limits[2], double tolerance,
                                  double start[2], double end[2]) {
  const Reach reach(curves, limits, tolerance);
  reach.Go(false, start), reach.Go(true, end);
}

bool VekContactProfile::FindSharedPart(const VekCurve* const curves[2], const VekCrvLimits limits[2], double tolerance,
                                       double start[2], double end[2]) {
  const bool rises = start[0] <= end[0];
  double from[2] = {start[0], start[1]}, to[2] = {end[0], end[1]};
  const Reach reach(curves, limits, tolerance);
  reach.Go(!rises, from), reach.Go(rises, to);
  if (from[0] == to[0] || from[1] == to[1]) return false;
  const VekContactProfile profile(*curves[0], *curves[1], from, to);
  const auto getSample = [&](double w) { return (w - from[0]) / (to[0] - from[0]) * (kSamples - 1); };
  Place first, last;
  if (!profile.FindEvenPart(getSample(start[0]), getSample(end[0]), first, last)) return false;
  // The given ends are more exact, unless the curves stay together well beyond them.
  const double step = std::fabs(to[0] - from[0]) / (kSamples - 1), sense = rises ? 1 : -1;
  if (sense * (start[0] - first.on[0]) > step) std::copy_n(first.on, 2, start);
  if (sense * (last.on[0] - end[0]) > step) std::copy_n(last.on, 2, end);
  return curves[0]
             ->EvalPoint(curves[0]->CreateParam(start[0]))
             .DistanceTo(curves[0]->EvalPoint(curves[0]->CreateParam(end[0]))) > tolerance;
}

// Where the gap becomes wider than `most` on the way between two places.
VekContactProfile::Place VekContactProfile::FindParting(Place near, const Place& apart, double most) const {
  VekBisect(near.on[0], apart.on[0], [&](double onFirst) {
    const Place between = Look(onFirst, near.on[1]);
    if (between.gap.Norm() > most) return false;
    near = between;
    return true;
  });
  return near;
}

// How much a polynomial can grow from [-1, 1] to a place beyond: the value of Chebyshev's.
static double GetMostGrowth(int order, double at) {
  double last = 1, value = at;
  for (int k = 1; k < order; ++k) last = std::exchange(value, 2 * at * value - last);
  return value;
}

// The longest part that the curves leave, on every side on which they go on, faster than they could from a contact
// inside it: there the gap grows as a power of the way, the seventh at most. Behind a corner they may run together as
// well, at another distance: so one that goes on from the samples between low and high comes before longer ones.
bool VekContactProfile::FindEvenPart(double low, double high, Place& start, Place& end) const {
  constexpr int kLeast = 4;
  bool isFound = false;
  for (int length = kSamples - 2; length >= kLeast; --length)
    for (int first = 0; first + length < kSamples; ++first) {
      int last = first + length;
      const bool goesOn = first <= high + 1 && last >= low - 1 && (first < low - 1 || last > high + 1);
      if (isFound && !goesOn) continue;
      double within = 4 * noise_, change = 4 * noise_;
      // Curves that touch within the tolerance, yet not exactly, are apart at the contact as well: so the change of the
      // gap is compared, not only its size.
      const VekMathVector usual = places_[first + length / 2].gap;
      for (int i = first; i <= last; ++i) {
        change = std::max(change, (places_[i].gap - usual).Norm());
        within = std::max({within, places_[i].gap.Norm(), change});
      }
      // Behind a corner they may keep another distance, hardly a greater one. No polynomial that changes so little in
      // the part changes more beyond it than Chebyshev's.
      const auto isLeft = [&](int i) {
        const double reach = 1 + 2. * (i < first ? first - i : i - last) / length;
        return within < places_[i].gap.Norm() * std::pow(reach, -kHighestOrder) ||
               change * GetMostGrowth(kHighestOrder, reach) < (places_[i].gap - usual).Norm();
      };
      bool leaves[2] = {first == 0, last == kSamples - 1};
      for (int i = 0; i < first; ++i) leaves[0] = leaves[0] || isLeft(i);
      for (int i = last + 1; i < kSamples; ++i) leaves[1] = leaves[1] || isLeft(i);
      if (!leaves[0] || !leaves[1]) continue;
      // Where the curves have begun to part, the stretch is not shared.
      constexpr double kUsual = 3;
      double gaps[kSamples];
      for (int i = first; i <= last; ++i) gaps[i - first] = places_[i].gap.Norm();
      std::nth_element(gaps, gaps + length / 2, gaps + length + 1);
      double widest = 0;  // within the tolerance
      for (const Place& place : places_) widest = std::max(widest, place.gap.Norm());
      const double most = std::max(4 * noise_, std::min(kUsual * gaps[length / 2], widest));
      while (places_[first].gap.Norm() > most) ++first;
      while (places_[last].gap.Norm() > most) --last;
      start = first > 0 ? FindParting(places_[first], places_[first - 1], most) : places_[first];
      end = last + 1 < kSamples ? FindParting(places_[last], places_[last + 1], most) : places_[last];
      if (goesOn) return true;
      isFound = true;
    }
  return isFound;
}
