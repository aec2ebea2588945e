#include "VekMathMarcher.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <utility>
#include <vector>

#include "VekMathDebug.h"
#include "VekMathInterruption.h"
#include "VekMathIntervalND.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekMathSystem.h"
#include "VekOzmDebugAvailable.h"
#include "VekTolerance.h"

namespace {

constexpr int kManyPoints = 1000;     // from then on a march that goes round and round is looked for
constexpr int kManySteps = 5000;      // that lead no farther than a resolution each: a region full of solutions
constexpr int kMaxStill = 60;         // steps in a row without a way: they grow faster where a march gets on
constexpr double kStill = 1e-3;       // such a step, in the tolerance for points
constexpr int kMaxAttempts = 60;      // of one step: halvings from the longest to the shortest that makes sense
constexpr double kMaxTurn = 0.2618;   // 15 degrees
constexpr double kCalmTurn = 0.0524;  // 3 degrees: two such steps in a row need no look at the middle
constexpr double kSlowGroup = 0.05;   // groups that move less than this part of the fastest may turn as they like
constexpr double kTarget = 0.9;       // the next step aims at this part of the longest that the chord error allows
constexpr double kMaxGrowth = 2;
constexpr double kSameWay = 1.03;   // squared inverse cosine of 10 degrees
constexpr double kForetold = 2e-3;  // correction, as a part of the step, that leaves no room for another branch
// Of a cosine: only a tangent that differs less from the one foretold can't be that of a branch that crosses there.
constexpr double kAsForetold = 1e-6;
constexpr double kMaxCorrection = 0.3;  // of the step
constexpr double kFlat = 0.2;           // ... where a foretold curve may well cross it, and the real one not
constexpr double kTouch = 1e-4;  // smallest over largest pivot: the curve reaches a border twice there, close together
constexpr double kRealCrossing = 1e-4;  // sine with a border below which a later step decides whether it is crossed

// More would fill the memory. Developers can lower it.
int GetMostPoints() {
  static const int fewer = VekOzmDebugAvailable() ? VekMathDebug::_integerGetEnv("VekMathMostPoints") : 0;
  return fewer > 0 ? fewer : 5000000;
}

}  // namespace

VekMathMarcher::VekMathMarcher(VekMathImplicitSystem& system, const VekMathIntervalND& domain,
                               VekMathSetOfPointsND& track)
    : s_(system),
      domain_(domain),
      track_(track),
      twoTangents_(dynamic_cast<VekMathSetOfPointsNDTwoTangents*>(&track)),
      vectors_(dynamic_cast<VekMathSetOfPointsNDWithVectors*>(&track)),
      settings_(system.state_->settings),
      n_(system.dimension_),
      epsg_(system.tolerance_->Epsg()),
      corrector_(system) {
  // No more than that in space, too, where unknowns from 0 to 1 lead a long way: what is put on a bound stays on the
  // curve.
  for (int k = 0; k < n_; ++k) near_[k] = epsg_ * std::min(settings_.unit[k], 1.0);
}

VekMathDiagnostic VekMathMarcher::Run(const double* start, const double* direction) {
  track_.Reset();
  s_.state_->indexEndPoint = -1;
  s_.state_->stopConstraints.clear();
  std::fill_n(s_.onBound_, n_, 0);
  if (!Begin(start, direction)) {
    Finish(VekMathStopOnFirstPoint);
    return Answer();
  }
  double way = 0;  // of the last steps, up to many
  for (int still = 0, count = 0; code_ == VekMathNotMarched; ++count) {
    VekMathInterruption::Check();
    const bool isLost = count == kManySteps && way <= kManySteps * s_.tolerance_->Resolution();
    if (count == kManySteps) count = 0, way = 0;
    const bool isRegion = still == kMaxStill || isLost;
    if (isRegion || track_.GetNumberOfPoints() >= GetMostPoints()) {
      if (!isRegion) s_.state_->hasReachedMostPoints = true;
      Finish(VekMathTooMuchPoints);
      break;
    }
    Node next;
    if (!Step(next)) {
      Finish(VekMathStopInsideDomain);
      break;
    }
    Event end;
    if (FindEnd(next, end)) {
      if (end.code == VekMathStopOnFirstPoint) {
        Finish(end.code);
        break;
      }
      SnapCorner(end);
      const int last = track_.GetNumberOfPoints() - 1;
      double rest = 0;
      for (int k = 0; k < n_; ++k) rest += (end.x[k] - now_.x[k]) * (end.x[k] - now_.x[k]);
      // The end may lie on the point that was reached before; on the start there is nothing.
      if (std::sqrt(rest) > epsg_)
        AppendInside(end.x, end.t);
      else if (last > 0)
        Replace(last, end.x, end.t);
      Finish(last > 0 || std::sqrt(rest) > epsg_ ? end.code : VekMathStopOnFirstPoint);
      break;
    }
    if (GoesRound(next)) {
      KeepOneRound();
      Finish(VekMathTooMuchPoints);
      break;
    }
    AppendInside(next.x, next.t);
    // In a region full of solutions a march may stand still.
    double square = 0;
    for (int k = 0; k < n_; ++k) square += (next.x[k] - now_.x[k]) * (next.x[k] - now_.x[k]);
    still = std::sqrt(square) <= kStill * epsg_ ? still + 1 : 0;
    way += std::sqrt(square);
    if (singularStart_ || hasMeeting_) FollowOrientation(next);
    ++steps_;
    if (singularStart_ || next.hasBent) {
      nbBefore_ = 0;  // its tangent was only given, or the curve has another direction now
    } else {
      std::copy_backward(before_, before_ + kHistory - 2, before_ + kHistory - 1);
      std::copy_n(now_.x, n_, before_[0].x);
      std::copy_n(now_.t, n_, before_[0].t);
      before_[0].way = ArcLength(now_.x, now_.t, next.x, next.t);
      nbBefore_ = std::min(nbBefore_ + 1, kHistory - 1);
    }
    singularStart_ = false;
    now_ = next;
  }
  return Answer();
}

// Whether a long march passes a place again. Such places are farther and farther from each other, so that rounds of any
// length show.
bool VekMathMarcher::GoesRound(const Node& next) {
  const int points = track_.GetNumberOfPoints();
  if (points < kManyPoints) return false;
  if (points == kManyPoints || points >= 2 * markedPoint_) {
    mark_ = now_, markedPoint_ = points;
    return false;
  }
  const double length = ArcLength(now_.x, now_.t, next.x, next.t);
  if (points < markedPoint_ + kMaxStill || !(length > 0)) return false;
  VekMathArc arc;
  arc.SetHermite(n_, now_.x, now_.t, next.x, next.t, length);
  constexpr double kLeastCosine = 0.9;  // another branch may cross there
  double at, t[kRoom];
  return MeetsPoint(arc, mark_.x, at, t) && VekMathDot(n_, t, mark_.t) >= kLeastCosine;
}

// A march may come into a closed curve from outside, where another one nearly touches it. Leaves the way there, and one
// round.
void VekMathMarcher::KeepOneRound() {
  const int n = track_.GetNumberOfPoints();
  const auto measure = [&](const double* x, const double* y) {
    double square = 0;
    for (int k = 0; k < n_; ++k) square += (y[k] - x[k]) * (y[k] - x[k]);
    return std::sqrt(square);
  };
  std::vector<double> ways(static_cast<size_t>(n), 0.);
  for (size_t i = 1; i < ways.size(); ++i)
    ways[i] = ways[i - 1] + measure(track_[static_cast<int>(i) - 1], track_[static_cast<int>(i)]);
  const double round = ways.back() - ways[static_cast<size_t>(markedPoint_) - 1];
  const auto findAfterRound = [&](int i) {
    const auto after = std::ranges::lower_bound(ways, ways[static_cast<size_t>(i)] + round);
    return std::min(static_cast<int>(after - ways.begin()), n - 1);
  };
  const auto isInRound = [&](int i) {  // the steps of the next round are others
    const int next = findAfterRound(i);
    return measure(track_[i], track_[next]) <= 2 * measure(track_[next - 1], track_[next]);
  };
  int outside = -1, inside = markedPoint_ - 1;
  while (inside - outside > 1) {
    const int middle = (outside + inside) / 2;
    (isInRound(middle) ? inside : outside) = middle;
  }
  for (const int last = findAfterRound(inside); track_.GetNumberOfPoints() > last + 1;)
    track_.RemovePoint(track_.GetNumberOfPoints() - 1);
}

// --- Start

bool VekMathMarcher::Begin(const double* start, const double* direction) {
  if (!start) return false;
  for (int k = 0; k < n_; ++k) {
    if (!std::isfinite(start[k])) return false;
    const double near = epsg_ * settings_.unit[k];  // in the caller's unknowns
    if (start[k] < settings_.wide[0][k] - near || start[k] > settings_.wide[1][k] + near) return false;
  }
  const bool hasDirection =
      direction && VekMathDot(n_, direction, direction) > 0 && std::isfinite(VekMathDot(n_, direction, direction));
  std::copy_n(start, n_, now_.x);
  double f[kRoom], norm;
  s_.Eval(now_.x, f, &corrector_.J);
  bool null = s_.IsNull(now_.x, f, norm, &corrector_.J);
  if (!null) {
    if (!corrector_.RunLeastNorm(now_.x)) return false;
    double moved[kRoom], outside = 0;
    for (int k = 0; k < n_; ++k) {
      const double inside = std::clamp(now_.x[k], settings_.wide[0][k], settings_.wide[1][k]);
      outside = std::hypot(outside, (now_.x[k] - inside) / settings_.unit[k]);
      now_.x[k] = inside;
      moved[k] = now_.x[k] - start[k];
    }
    // Beside a solution outside the bounds there may be none inside.
    if (outside > s_.tolerance_->Resolution() || settings_.Length(moved) > 2 * settings_.maxStep) return false;
  }
  Append(null ? start : now_.x, now_.x);  // the tangent follows
  if (!ChooseSense(hasDirection ? direction : nullptr)) return false;
  if (!singularStart_) {
    // The march itself steps from the exact solution beside the given start.
    double exact[kRoom];
    std::copy_n(now_.x, n_, exact);
    if (corrector_.Run(exact, now_.t)) {
      // An inexact start may lie beside a curve that passes outside the bounds.
      for (int k = 0; k < n_; ++k)
        if (const double most = s_.tolerance_->Resolution() * settings_.unit[k];
            exact[k] < settings_.wide[0][k] - most || exact[k] > settings_.wide[1][k] + most)
          return false;
      std::copy_n(exact, n_, now_.x);
      double t[kRoom];
      corrector_.Tangent(t);
      if (VekMathDot(n_, t, now_.t) > 0.9) std::copy_n(t, n_, now_.t);
      now_.sign = corrector_.sign;
    }
  }
  Replace(0, null ? start : now_.x, now_.t);
  std::copy_n(track_[0], n_, start_);
  std::copy_n(now_.x, n_, solvedStart_);
  if (singularStart_) {
    // A start that only seems singular may lie so far beside the curve that the march would pass it on each round.
    constexpr double kBeside = 10;  // tolerances
    double exact[kRoom];
    std::copy_n(now_.x, n_, exact);
    if (corrector_.Run(exact, now_.t) && corrector_.total <= kBeside * epsg_) std::copy_n(exact, n_, solvedStart_);
  }
  std::copy_n(now_.t, n_, startTangent_);
  std::copy_n(now_.x, n_, s_.previousPoint_);
  std::copy_n(now_.x, n_, s_.currentPoint_);

  if (const VekMathEndPoints* const ends = s_.state_->endPoints.get()) {
    const auto isStart = [&](int i) { return s_.EqualPoints((*ends)[i], start_); };
    if (ends->HasHeights()) {
      const std::vector<int> near = ends->FindNearHeight(s_.state_->getHeight(start_));
      if (const auto own = std::ranges::find_if(near, isStart); own != near.end()) startIsEndPoint_ = *own;
    } else {
      for (int i = 0; i < ends->GetSize() && startIsEndPoint_ < 0; ++i)
        if (isStart(i)) startIsEndPoint_ = i;
    }
  }

  nbConstraints_ = std::clamp(s_.GetNumberOfWatchedConstraints(), 0, kRoom * 4);
  for (int i = 0; i < nbConstraints_; ++i) {
    s_.EvalWatchedConstraint(i, now_.x, constraints_[i]);
    constraintSize_[i] = std::fabs(constraints_[i]);
    watched_[i] = constraints_[i] > epsg_;
    if (constraints_[i] < -epsg_) return false;
  }
  onSupports_ = settings_.multipleDomain && settings_.nbSupports > 0 && !HaveAllLeft(now_.x);
  if (LeavesAtOnce()) return false;
  const double speed = settings_.Length(now_.t);
  h_ = 0.1 * settings_.maxStep / (speed > 0 ? speed : 1);
  if (singularStart_) h_ = std::max(10 * settings_.minStep, 0.01 * h_);
  return true;
}

bool VekMathMarcher::ChooseSense(const double* direction) {
  double t[kRoom];
  singularStart_ = !s_.HasTangent(now_.x, t, &corrector_.J);
  if (!singularStart_) {
    if (direction && VekMathDot(n_, direction, t) < 0) {
      for (int k = 0; k < n_; ++k) t[k] = -t[k];
      s_.orientation_ = -s_.orientation_;
    }
    std::copy_n(t, n_, now_.t);
    return true;
  }
  if (direction) {
    const double length = std::sqrt(VekMathDot(n_, direction, direction));
    for (int k = 0; k < n_; ++k) now_.t[k] = direction[k] / length;
    return true;
  }
  std::vector<double> tangents(static_cast<size_t>((std::max(s_.MaxNumTangents(), 1) + 1) * n_));
  int count = 0;
  s_.EvalSingularTangents(now_.x, tangents.data(), count);
  if (count == 0) return false;
  std::copy_n(tangents.data(), n_, now_.t);
  return true;
}

// The sine between a direction and the bounds of unknown k. Unknowns that are short for long ways, such as parameters
// from 0 to 1 on a large surface, change little along a track that crosses their bounds steeply.
double VekMathMarcher::GetSine(const double* t, int k) const {
  double square = 0;
  for (int j = 0; j < n_; ++j) square += std::pow(t[j] * settings_.distortion[j], 2);
  const double part = square > 0 ? settings_.distortion[k] / std::sqrt(square) : 1;
  return t[k] * std::max(part, 1.0);
}

// A start on a border from which the direction clearly leads out. Flat directions are left to the first step.
bool VekMathMarcher::LeavesAtOnce() const {
  for (int k = 0; k < n_; ++k) {
    if (now_.x[k] <= settings_.wide[0][k] + near_[k] && GetSine(now_.t, k) < -kRealCrossing) return true;
    if (now_.x[k] >= settings_.wide[1][k] - near_[k] && GetSine(now_.t, k) > kRealCrossing) return true;
  }
  return false;
}

// --- Steps

double VekMathMarcher::ArcLength(const double* x0, const double* t0, const double* x1, const double* t1) const {
  double chord = 0;
  for (int k = 0; k < n_; ++k) chord += (x1[k] - x0[k]) * (x1[k] - x0[k]);
  const double cosine = std::clamp(VekMathDot(n_, t0, t1), -1.0, 1.0);
  return std::sqrt(chord) * (1 + (1 - cosine) / 12);  // a circle's arc up to the fourth power of the turn
}

double VekMathMarcher::LongestStep() {
  const double speed = settings_.Length(now_.t);
  double longest = settings_.maxStep / (speed > 0 ? speed : 1);
  const double allowed = s_.EvalStep(settings_.minStep, settings_.maxStep, now_.x, now_.t);
  if (allowed < settings_.maxStep) longest = std::min(longest, std::max(allowed, settings_.minStep));
  return longest;
}

// The curve through the last points with their tangents, run on beyond the last one: the better it foresees the next
// point, the fewer corrections are needed.
void VekMathMarcher::Predict(double h, VekMathArc& arc) const {
  // Distances backwards from now_, each point with its tangent counting twice.
  double places[2 * kHistory];
  int points = 1;
  places[0] = places[1] = 0;
  for (; points <= nbBefore_ && points < kHistory; ++points) {
    const double place = places[2 * points - 1] - before_[points - 1].way;
    if (h > 4 * before_[points - 1].way && points > 1) break;  // too short a base for so long a step
    places[2 * points] = places[2 * points + 1] = place;
  }
  const int count = 2 * points;
  double inverse[2 * kHistory][2 * kHistory];  // of the distance between places i - order and i; 0 at a doubled place
  for (int order = 1; order < count; ++order)
    for (int i = order; i < count; ++i) {
      const double gap = places[i] - places[i - order];
      inverse[order][i] = gap == 0 ? 0 : 1 / gap;
    }
  double end[kRoom], tangent[kRoom];
  for (int k = 0; k < n_; ++k) {
    double differences[2 * kHistory];
    for (int i = 0; i < points; ++i)
      differences[2 * i] = differences[2 * i + 1] = i == 0 ? now_.x[k] : before_[i - 1].x[k];
    for (int i = count - 1; i >= 1; --i)
      differences[i] = inverse[1][i] != 0 ? (differences[i] - differences[i - 1]) * inverse[1][i]
                       : i == 1           ? now_.t[k]
                                          : before_[i / 2 - 1].t[k];
    for (int order = 2; order < count; ++order)
      for (int i = count - 1; i >= order; --i)
        differences[i] = (differences[i] - differences[i - 1]) * inverse[order][i];
    double value = differences[count - 1], slope = 0;
    for (int i = count - 2; i >= 0; --i) {
      slope = slope * (h - places[i]) + value;
      value = value * (h - places[i]) + differences[i];
    }
    end[k] = value;
    tangent[k] = slope;
  }
  s_.AdvancedPrediction(now_.x, now_.t, h, end);
  arc.SetHermite(n_, now_.x, now_.t, end, tangent, h);
}

bool VekMathMarcher::Step(Node& next) {
  hasTurned_ = false;
  if (now_.atBend) TurnAtBend();
  return TryStep(next) || StepAcross(next) || (TurnAtBend() && TryStep(next));
}

// The longest step that is accepted, from the one expected down to where shorter ones make no sense.
bool VekMathMarcher::TryStep(Node& next) {
  VekMathArc arc;
  double h = std::min(h_, LongestStep());
  const double shortest = std::max(settings_.minStep, 1e-12 * settings_.maxStep);
  const double noise = 1e3 * DBL_EPSILON * std::sqrt(VekMathDot(n_, now_.x, now_.x));
  bool known = false;  // `arc` interpolates points of the curve: a shorter step starts from it
  int landings = 0;
  const double expected = h;
  hasMeeting_ = false;
  for (int attempt = 0; attempt < kMaxAttempts; ++attempt) {
    if (!known) Predict(h, arc);
    arc.length = h;
    next = Node();
    Crossing crossing = landings < 4 ? FindCrossedBorder(arc) : Crossing();
    // A flat exit is believed only of the curve itself.
    if (!known && crossing.border >= 0 && crossing.at <= 10 * epsg_ && !GoesOut(arc, 0, crossing.border))
      crossing.border = -1;
    bool corrected;
    if (crossing.border >= 0) {
      ++landings;
      corrected = Land(arc, crossing, next);
      if (corrected && crossing.isBehindFlat) {
        VekMathArc real;
        real.SetHermite(n_, now_.x, now_.t, next.x, next.t, ArcLength(now_.x, now_.t, next.x, next.t));
        crossing = FindCrossedBorder(real, false);
        if (crossing.border >= 0 && crossing.border != next.border) corrected = Land(real, crossing, next);
      }
    } else {
      double normal[kRoom];
      arc.Point(h, next.x);
      arc.Tangent(h, normal);
      corrected = corrector_.Run(next.x, normal) && corrector_.total <= kMaxCorrection * h;
      if (corrected) {
        corrector_.Tangent(next.t);
        surprise_ = Surprise(normal, next.t, h);
        next.sign = corrector_.sign;
        // The curve itself can leave where the prediction did not.
        VekMathArc real;
        real.SetHermite(n_, now_.x, now_.t, next.x, next.t, ArcLength(now_.x, now_.t, next.x, next.t));
        const Crossing exit = landings < 4 ? FindCrossedBorder(real) : Crossing();
        // A long arc that begins on a border and ends inside may only seem to swing out: shorter ones show it.
        const bool isDoubtful = exit.border >= 0 && exit.at <= 10 * epsg_ && !GoesOut(real, 0, exit.border) &&
                                (next.x[exit.border / 2] < exit.bound) == (exit.border % 2 == 1);
        if (exit.border >= 0 && !isDoubtful) {
          arc = real;
          h = real.length;
          known = true;
          continue;
        }
        corrected = !isDoubtful && HoldOnBounds(next);
      }
    }
    double factor = 0.5;
    Verdict verdict = corrected ? Judge(next, factor) : kFailed;
    next.hasBent = verdict == kTooLong && h <= shortest;
    if (verdict == kAccepted || next.hasBent) {
      const bool crossed = now_.sign * next.sign < 0;
      double later = factor;
      verdict = crossed ? (MeetsOtherBranch(next) ? kAccepted : kFailed) : CheckMiddle(next, later);
      if (verdict == kTooLong && h <= shortest) verdict = kAccepted;
      if (verdict == kAccepted && h > shortest && !s_.ValidateNextPoint(now_.x, next.x, now_.t, next.t))
        verdict = kFailed;
      if (verdict == kAccepted) {
        const double done = crossing.border >= 0 ? std::max(crossing.at, shortest) : h;
        h_ = std::max(done * factor, shortest);
        return true;
      }
      factor = verdict == kTooLong ? later : 0.5;
    }
    known = verdict == kTooLong;  // the point is good, only too far
    if (known) arc.SetHermite(n_, now_.x, now_.t, next.x, next.t, ArcLength(now_.x, now_.t, next.x, next.t));
    const double wanted = (crossing.border >= 0 ? std::min(h, std::max(crossing.at, 0.1 * h)) : h) * factor;
    // Only convergence, unlike the chord error, may need steps below the shortest one.
    h = known || (h > shortest && wanted < shortest) ? std::max(wanted, shortest) : wanted;
    if (h < 1e-3 * shortest || h < noise) break;
    if (attempt % 3 == 2 && crossing.border < 0 && h > 10 * shortest && FindBend(2 * h, next)) {
      h_ = expected;
      return true;
    }
  }
  return false;
}

// Whether a curve that is on a border at a place of the arc, or nearly so, passes it by more than the tolerance before
// it bends back.
bool VekMathMarcher::GoesOut(const VekMathArc& arc, double at, int border) const {
  const int k = border / 2;
  const double sign = border % 2 ? 1 : -1, bend = sign * (2 * arc.c[2][k] + at * 6 * arc.c[3][k]);
  double along[kRoom];
  for (int j = 0; j < n_; ++j) along[j] = arc.c[1][j] + at * (2 * arc.c[2][j] + at * 3 * arc.c[3][j]);
  return sign * GetSine(along, k) > kRealCrossing && along[k] * along[k] > -2 * bend * near_[k];
}

// The first bound that the arc passes: of the domain that the march may use, or of the base domain where the last
// support leaves it. A flat exit that is only foretold gives way to a steeper one behind it.
VekMathMarcher::Crossing VekMathMarcher::FindCrossedBorder(const VekMathArc& arc, bool isForetold) const {
  // Passing a bound by less than the tolerance is a touch. For an arc that ends before it turns back, its bend shows
  // how far it would go.
  const auto leaves = [&](int k, double bound, int side) {
    const double noise = 64 * DBL_EPSILON * std::max(std::fabs(bound), s_.tolerance_->Scale());
    return arc.Leaves(k, bound, side ? 1 : -1,
                      GoesOut(arc, arc.length, 2 * k + side) ? std::min(noise, near_[k]) : near_[k]);
  };
  Crossing found, steepest;
  double most = 0;
  for (int k = 0; k < n_; ++k) {
    double low, high;
    arc.Surround(k, low, high);
    for (int side = 0; side < 2; ++side) {
      const double bound = settings_.wide[side][k];
      if (side ? high <= bound : low >= bound) continue;
      const double s = leaves(k, bound, side);
      if (s < 0) continue;
      if (found.border < 0 || s < found.at) found = {s, 2 * k + side, false, bound};
      double along[kRoom];
      arc.Tangent(s, along);
      const double sine = std::fabs(GetSine(along, k));
      if (sine > most) most = sine, steepest = {s, 2 * k + side, false, bound};
    }
  }
  if (isForetold && found.border >= 0 && found.border != steepest.border && steepest.border >= 0) {
    double along[kRoom];
    arc.Tangent(found.at, along);
    if (std::fabs(GetSine(along, found.border / 2)) < kFlat) found = steepest, found.isBehindFlat = true;
  }
  if (!onSupports_) return found;
  // Each support leaves with its first unknown; the last support counts.
  Crossing last;
  last.at = -1;
  for (int g = 0; g < settings_.nbSupports; ++g) {
    if (!settings_.mustLeave[g] || IsOutside(g, now_.x)) continue;
    Crossing own;
    for (int k = g ? settings_.supportEnd[g - 1] : 0; k < settings_.supportEnd[g]; ++k)
      for (int side = 0; side < 2; ++side) {
        const double bound = side ? domain_.GetMax(k) : domain_.GetMin(k);
        const double s = leaves(k, bound, side);
        if (s >= 0 && (own.border < 0 || s < own.at)) own = {s, 2 * k + side, true, bound};
      }
    if (own.border < 0) return found;  // this one holds the march
    if (own.at > last.at) last = own;
  }
  if (last.border >= 0 && (found.border < 0 || last.at <= found.at + epsg_)) return last;
  return found;
}

// How far the curve may run beside the one foretold, judged by its end.
double VekMathMarcher::Surprise(const double* foretold, const double* t, double length) const {
  double turn = 0;
  for (int k = 0; k < n_; ++k) turn += (foretold[k] - t[k]) * (foretold[k] - t[k]);
  return corrector_.total + 0.125 * length * std::sqrt(turn);
}

// Where the curve reaches the bound twice, close together, it is the place on the side from which the march comes.
// There it turns sharply, and is ordinary.
bool VekMathMarcher::SolveOnBound(const double* along, int k, double* x, bool& isSharp) {
  double touch[kRoom], norm = 0;
  std::copy_n(x, n_, touch);
  const bool isSolved = corrector_.Run(x, along, k);
  if (isSolved && corrector_.pivots > kTouch) return true;
  double guess[kRoom];
  std::copy_n(touch, n_, guess);
  if (!VekMathFindTouch(s_, k, now_.x, touch) || !s_.IsNull(touch, norm)) return isSolved;
  std::copy_n(touch, n_, x);
  if (!corrector_.Run(x, along, k)) return false;
  for (int j = 0; j < n_; ++j) guess[j] -= x[j];
  corrector_.total = std::sqrt(VekMathDot(n_, guess, guess));
  return isSharp = true;
}

// Moves a place on the bound of unknown k to where another branch crosses the curve on it.
bool VekMathMarcher::FindCrossingOnBound(const VekMathArc& arc, int k, double* x) {
  double place[kRoom], norm;
  std::copy_n(x, n_, place);
  if (!VekMathFindSingularPlace(s_, arc.length, place) || std::fabs(place[k] - x[k]) > near_[k] ||
      !s_.IsNull(place, norm))
    return false;
  place[k] = x[k];
  for (int j = 0; j < n_; ++j) x[j] -= place[j];
  corrector_.total = std::sqrt(VekMathDot(n_, x, x));
  std::copy_n(place, n_, x);
  return true;
}

// Beside a crossing the equations hold as well as on it, but for rounding: a search along the bound ends anywhere
// there. Moves such a place onto the crossing.
void VekMathMarcher::RefineCrossingOnBound(const VekMathArc& arc, int k, double* x) {
  const double total = corrector_.total;
  double place[kRoom];
  std::copy_n(x, n_, place);
  if (FindCrossingOnBound(arc, k, place) && corrector_.total <= s_.tolerance_->Resolution()) std::copy_n(place, n_, x);
  corrector_.total = total;
}

// Solves for the point of the curve on the bound that the arc crosses.
bool VekMathMarcher::Land(const VekMathArc& arc, Crossing crossing, Node& next) {
  for (int round = 0; round <= n_; ++round) {
    const int k = crossing.border / 2;
    double guess[kRoom], along[kRoom];
    arc.Point(crossing.at, guess);
    arc.Tangent(crossing.at, along);
    guess[k] = crossing.bound;
    next.border = crossing.border;
    next.base = crossing.base;
    next.atOnce = crossing.at <= 10 * epsg_;
    std::copy_n(guess, n_, next.x);
    bool isSharp = false;
    const bool isSolved = std::fabs(GetSine(along, k)) > 1e-3 && SolveOnBound(along, k, next.x, isSharp);
    if (isSolved) corrector_.Tangent(next.t);  // along the unknown that was held
    // Where solutions run along the bound, too, the one found may lie anywhere on it.
    if (isSolved && !isSharp && std::fabs(GetSine(next.t, k)) < kRealCrossing && FindCrossingOnBound(arc, k, guess)) {
      std::copy_n(guess, n_, next.x);
      ArriveAtSingularPoint(along, k, next);
    } else if (isSolved) {
      const int sense = VekMathDot(n_, next.t, along) >= 0 ? 1 : -1;
      for (int j = 0; j < n_; ++j) next.t[j] *= sense;
      next.sign = corrector_.sign * sense;
      double t[kRoom];
      if (!isSharp && VekMathDot(n_, next.t, along) < 1 - kAsForetold && !s_.HasTangent(next.x, t, &corrector_.J))
        ArriveAtSingularPoint(along, k, next);
    } else {
      // A touching contact, a crossing, or a pole where a whole line of parameters is one point.
      std::copy_n(guess, n_, next.x);
      if (!corrector_.RunLeastNorm(next.x, k, now_.x)) return false;
      // A march that leaves at once ends where it is, not where the curve reaches the bound again.
      double away = 0;
      for (int j = 0; j < n_; ++j) away = std::max(away, std::fabs(next.x[j] - guess[j]));
      if (next.atOnce && away > 100 * epsg_) {
        std::copy_n(guess, n_, next.x);
        s_.Eval(next.x, corrector_.f, &corrector_.J);
      }
      double t[kRoom];
      const bool hasTangent = s_.HasTangent(next.x, t, &corrector_.J);
      if (!hasTangent) RefineCrossingOnBound(arc, k, next.x);
      if (hasTangent) {
        const int sense = VekMathDot(n_, t, along) >= 0 ? 1 : -1;
        for (int j = 0; j < n_; ++j) next.t[j] = sense * t[j];
        double closed[kRoom * kRoom];
        std::copy_n(corrector_.J.GetData(), (n_ - 1) * n_, closed);
        std::copy_n(next.t, n_, closed + (n_ - 1) * n_);
        VekMathSmallLu lu;
        if (lu.Factor(n_, closed)) next.sign = lu.DeterminantSign();
      } else if (!ArriveAtSingularPoint(along, k, next) && !next.atOnce && corrector_.total > kForetold * crossing.at) {
        return false;  // the curve passes beside that solution
      }
    }
    if (!next.atOnce && corrector_.total > kMaxCorrection * crossing.at) return false;
    next.x[k] = crossing.bound;
    KeepFreeUnknowns(guess, next);
    surprise_ = Surprise(along, next.t, crossing.at);
    double moved = 0, ahead = 0;
    for (int j = 0; j < n_; ++j) {
      moved += (next.x[j] - guess[j]) * (next.x[j] - guess[j]);
      ahead += (next.x[j] - now_.x[j]) * now_.t[j];
    }
    if (!next.atOnce && (ahead <= 0 || std::sqrt(moved) > 0.5 * crossing.at)) return false;
    if (std::sqrt(moved) > arc.length + 10 * s_.tolerance_->Resolution()) return false;  // another branch, far away
    // Another bound may come first.
    int other = -1;
    for (int j = 0; j < n_ && other < 0; ++j) {
      if (next.x[j] < settings_.wide[0][j] - near_[j]) other = 2 * j;
      if (next.x[j] > settings_.wide[1][j] + near_[j]) other = 2 * j + 1;
    }
    if (other < 0) return HoldOnBounds(next);
    const int j = other / 2;
    const double bound = settings_.wide[other % 2][j], part = (bound - now_.x[j]) / (next.x[j] - now_.x[j]);
    if (!(part >= 0 && part <= 1)) return false;
    crossing = {crossing.at * part, other, false, bound};
  }
  return false;
}

// At a pole a parameter may have any value. One that was solved for beyond its bounds says nothing of them.
void VekMathMarcher::KeepFreeUnknowns(const double* foretold, Node& next) {
  constexpr double kFree = 1e-9;  // of the longest column of the Jacobian
  bool isKnown = false;
  for (int j = 0; j < n_; ++j) {
    const double low = settings_.wide[0][j], high = settings_.wide[1][j];
    if (next.x[j] >= low - near_[j] && next.x[j] <= high + near_[j]) continue;
    if (!std::exchange(isKnown, true)) s_.Eval(next.x, corrector_.f, &corrector_.J);
    double own = 0, longest = 0;
    for (int k = 0; k < n_; ++k) {
      double square = 0;
      for (int i = 0; i + 1 < n_; ++i) square += std::pow(corrector_.J.GetCoef(i, k) / settings_.distortion[k], 2);
      longest = std::max(longest, square);
      if (k == j) own = square;
    }
    if (own <= kFree * kFree * longest) next.x[j] = std::clamp(foretold[j], low, high);
  }
}

// The Jacobian gives no tangent at a singular point: the march keeps the branch on which it came to the bound of
// unknown k. At a pole the bound itself is the other branch; that is an ordinary end, unless the march runs along the
// bound. Returns false at a solution that lies alone.
bool VekMathMarcher::ArriveAtSingularPoint(const double* along, int k, Node& next) {
  std::copy_n(along, n_, next.t);
  s_.TakeBranchTangent(next.x, next.t);
  next.sign = 0;
  next.singular = true;
  const bool runsAlong = std::fabs(GetSine(next.t, k)) < kRealCrossing;
  std::vector<double> tangents(static_cast<size_t>((std::max(s_.MaxNumTangents(), 1) + 1) * n_));
  int count = 0;
  const VekMathDiagnostic diagnostic = s_.EvalSingularTangents(next.x, tangents.data(), count);
  for (int i = 0; i < count; ++i) {
    const double* const t = &tangents[static_cast<size_t>(i * n_)];
    double beside[kRoom], norm;
    for (int j = 0; j < n_; ++j) beside[j] = j == k ? next.x[j] : next.x[j] + 0.1 * settings_.maxStep * t[j];
    if (std::fabs(GetSine(t, k)) < kRealCrossing && !runsAlong && s_.IsNull(beside, norm)) next.singular = false;
  }
  return diagnostic != VekMathOK || count > 0;
}

// Points on a bound up to rounding are put on it. Those beyond it by less than the tolerance stay where the solution
// is, so that the march goes on from there; the track gets them on the bound.
bool VekMathMarcher::HoldOnBounds(Node& next) {
  for (int k = 0; k < n_; ++k) {
    s_.onBound_[k] = 0;
    for (int side = 0; side < 2; ++side) {
      const double bound = settings_.wide[side][k];
      const double beyond = side ? next.x[k] - bound : bound - next.x[k];
      const double noise = 64 * DBL_EPSILON * std::max(std::fabs(bound), s_.tolerance_->Scale());
      if (beyond > 2 * near_[k]) return false;
      if (beyond >= -noise) s_.onBound_[k] = 1;
      if (std::fabs(beyond) <= noise) next.x[k] = bound;
    }
  }
  return true;
}

void VekMathMarcher::AppendInside(const double* x, const double* t) {
  double inside[kRoom];
  for (int k = 0; k < n_; ++k) inside[k] = std::clamp(x[k], settings_.wide[0][k], settings_.wide[1][k]);
  Append(inside, t);
}

// Chord error and turn of each group, as parts of what is allowed. `factor` leads to the next step, or to a new
// attempt.
VekMathMarcher::Verdict VekMathMarcher::Judge(const Node& next, double& factor) {
  const double length = ArcLength(now_.x, now_.t, next.x, next.t);
  double ahead = 0;
  for (int k = 0; k < n_; ++k) ahead += (next.x[k] - now_.x[k]) * now_.t[k];
  const double cosine = VekMathDot(n_, now_.t, next.t);
  if (next.border < 0 && (ahead <= 0 || cosine <= 0)) return kFailed;
  if (length <= 10 * epsg_ && next.border >= 0) {
    factor = 1;
    return kAccepted;
  }
  double worst = 0, turn = 0, speeds[2][kRoom] = {}, fastest = 0;
  for (int g = 0, first = 0; g < settings_.nbGroups; first = settings_.groupEnd[g++]) {
    const int end = settings_.groupEnd[g];
    double chord[kRoom], a[kRoom], b[kRoom], cc = 0, ac = 0, bc = 0, aa = 0, bb = 0, ab = 0;
    for (int k = first; k < end; ++k) {
      const double d = settings_.distortion[k];
      chord[k] = (next.x[k] - now_.x[k]) * d;
      a[k] = now_.t[k] * d;
      b[k] = next.t[k] * d;
      cc += chord[k] * chord[k];
      ac += a[k] * chord[k];
      bc += b[k] * chord[k];
      aa += a[k] * a[k];
      bb += b[k] * b[k];
      ab += a[k] * b[k];
    }
    // Parts of the two tangents across the chord: the cubic leaves it by a mixture of them. The outer places catch a
    // double bend.
    const double inverse = cc > 0 ? 1 / cc : 0;
    const double ap = aa - ac * ac * inverse, bp = bb - bc * bc * inverse, mixed = ab - ac * bc * inverse;
    for (const double s : {0.2113, 0.35, 0.5, 0.65, 0.7887}) {
      const double p = s * (1 - s) * (1 - s), q = -s * s * (1 - s);
      worst = std::max(worst, p * p * ap + 2 * p * q * mixed + q * q * bp);
    }
    speeds[0][g] = std::sqrt(std::max(aa, bb));
    fastest = std::max(fastest, speeds[0][g]);
    const double cosine = aa > 0 && bb > 0 ? ab / std::sqrt(aa * bb) : 1, apart = std::max(0.0, 2 - 2 * cosine);
    speeds[1][g] = std::sqrt(apart) * (1 + apart / 24);  // the angle, for all that matter
  }
  for (int g = 0; g < settings_.nbGroups; ++g)
    if (speeds[0][g] > kSlowGroup * fastest) turn = std::max(turn, speeds[1][g] / kMaxTurn);
  const double error = length * std::sqrt(worst) / settings_.sag;
  calmSteps_ = turn * kMaxTurn < kCalmTurn ? calmSteps_ + 1 : 0;
  chordError_ = error;
  const double fits = error > 0 ? kTarget / std::sqrt(error) : DBL_MAX;
  const double turns = turn > 0 ? kTarget / turn : DBL_MAX;
  if (error > 1 || turn > 1) {
    calmSteps_ = 0;
    factor = std::clamp(std::min(fits, turns), 0.1, 0.9);
    return turn < 4 ? kTooLong : kFailed;
  }
  // A bend that grows makes the next step shorter before it fails.
  const double bend = error / (length * length);
  const double trend = bendBefore_ > 0 && bend > 0 ? std::clamp(std::sqrt(bend / bendBefore_), 0.9, 1.4) : 1;
  factor = std::clamp(std::min(fits, turns) / trend, 0.3, kMaxGrowth);
  bendBefore_ = bend;
  return kAccepted;
}

// Jumps to a branch close by are the worst failure of a march, because the result looks valid. Branches that are
// neighbours have opposite orientations; for the others the curve must be where the step's middle is expected. That is
// not looked at where the past foretold the point, or the steps hardly turn.
VekMathMarcher::Verdict VekMathMarcher::CheckMiddle(const Node& next, double& factor) {
  // A deviation from the prediction may be chord error that the cubic does not show.
  const bool nearLimit = chordError_ + surprise_ / settings_.sag > 0.93;
  if ((calmSteps_ >= 2 && !nearLimit) || singularStart_) return kAccepted;
  VekMathArc arc;
  arc.SetHermite(n_, now_.x, now_.t, next.x, next.t, ArcLength(now_.x, now_.t, next.x, next.t));
  if (!(arc.length > 10 * epsg_)) return kAccepted;
  if (!nearLimit && nbBefore_ > 0 && arc.length < 1.5 * before_[0].way && corrector_.total < kForetold * arc.length)
    return kAccepted;
  double middle[kRoom], along[kRoom], step[kRoom], t[kRoom] = {};
  arc.Point(0.5 * arc.length, middle);
  arc.Tangent(0.5 * arc.length, along);
  s_.Eval(middle, step, &corrector_.J);
  for (int i = 0; i + 1 < n_; ++i) step[i] = -step[i];
  step[n_ - 1] = 0;
  std::copy_n(along, n_, corrector_.J.GetData() + (n_ - 1) * n_);
  VekMathSmallLu lu;
  if (!lu.Factor(n_, corrector_.J.GetData())) return kFailed;
  lu.Solve(step, step);
  t[n_ - 1] = 1;
  lu.Solve(t, t);  // the curve's direction there: as long as the angle with the step's is small
  const double off = std::sqrt(VekMathDot(n_, step, step));
  if (!(off <= 0.05 * arc.length) || !(VekMathDot(n_, t, t) < kSameWay)) return kFailed;
  // Now there is a better estimate of the cubic's chord error.
  double turned[kRoom];  // by which the direction there misses the cubic's
  const double size = std::sqrt(VekMathDot(n_, t, t));
  for (int k = 0; k < n_; ++k) turned[k] = 0.0625 * arc.length * (t[k] / size - along[k]);
  const double error = chordError_ + (settings_.Length(step) + settings_.Length(turned)) / settings_.sag;
  if (error <= 1) return kAccepted;
  factor = std::clamp(kTarget / std::sqrt(error), 0.3, 0.9);
  return kTooLong;
}

// The orientation of the equations changed: either the step crossed another branch at a singular point, or it jumped to
// a neighbour.
bool VekMathMarcher::MeetsOtherBranch(const Node& next) {
  VekMathArc arc;
  arc.SetHermite(n_, now_.x, now_.t, next.x, next.t, ArcLength(now_.x, now_.t, next.x, next.t));
  if (hasMissed_) {
    double way = 0;
    for (int k = 0; k < n_; ++k) way += (missed_[k] - now_.x[k]) * (missed_[k] - now_.x[k]);
    if (std::sqrt(way) < 2 * arc.length) return false;
  }
  double place[kRoom];
  const auto isOnArc = [&](double tolerance) {
    double nearest[kRoom], off = 0;
    arc.Point(arc.Nearest(place), nearest);
    for (int k = 0; k < n_; ++k) off += (place[k] - nearest[k]) * (place[k] - nearest[k]);
    return std::sqrt(off) <= tolerance;
  };
  bool found = false;
  if (s_.singularSystem_ && s_.singularSystem_->GetDimension() <= n_) {
    arc.Point(0.5 * arc.length, place);
    const int m = s_.singularSystem_->GetDimension();
    VekMathIntervalND box(m);
    for (int k = 0; k < m; ++k) {
      const double unit = settings_.unit[k];
      box.SetMin(k, (place[k] - 2 * arc.length) / unit);
      box.SetMax(k, (place[k] + 2 * arc.length) / unit);
      place[k] /= unit;
    }
    found = s_.singularSystem_->SolveSafeNewton(box, place);
    for (int k = 0; k < m; ++k) place[k] *= settings_.unit[k];
    if (found && m < n_) found = corrector_.RunLeastNorm(place);
    found = found && isOnArc(0.1 * arc.length);
  }
  for (const double part : {0.5, 0.15, 0.85}) {
    if (found) break;
    arc.Point(part * arc.length, place);
    found = VekMathFindSingularPlace(s_, arc.length, place) && isOnArc(0.3 * arc.length);
  }
  if (!found) return false;
  double f[kRoom], norm;
  s_.Eval(place, f, &corrector_.J);
  const double allowed = s_.GetCrossingResidual();
  if (s_.IsNull(place, f, norm, &corrector_.J) && norm <= allowed * allowed && s_.IsSingularPoint(place)) {
    if (!KeepsItsBranch(place, next)) return false;
    std::copy_n(place, n_, meeting_);
    hasMeeting_ = true;
    return true;
  }
  std::copy_n(place, n_, missed_);
  hasMissed_ = true;
  return false;
}

// Whether the march leaves a crossing on the branch on which it came. Branches at a small angle are easily exchanged.
bool VekMathMarcher::KeepsItsBranch(const double* place, const Node& next) {
  std::vector<double> tangents(static_cast<size_t>((std::max(s_.MaxNumTangents(), 1) + 1) * n_));
  int count = 0;
  s_.EvalSingularTangents(place, tangents.data(), count);
  if (count < 2) return true;
  int branch[2] = {0, 0};
  for (int side = 0; side < 2; ++side) {
    // The direction at the crossing, were the way to it an arc of a circle.
    const Node& node = side == 0 ? now_ : next;
    double way[kRoom], length = 0, best = -1;
    for (int k = 0; k < n_; ++k) {
      way[k] = side == 0 ? place[k] - node.x[k] : node.x[k] - place[k];
      length += way[k] * way[k];
    }
    length = std::sqrt(length);
    if (!(length > 10 * epsg_)) return true;
    for (int k = 0; k < n_; ++k) way[k] = 2 * way[k] / length - node.t[k];
    for (int i = 0; i < count; ++i) {
      const double cosine = std::fabs(VekMathDot(n_, way, &tangents[static_cast<size_t>(i * n_)]));
      if (cosine > best) best = cosine, branch[side] = i;
    }
  }
  return branch[0] == branch[1];
}

// Keeps the tangents that the equations give along the march, where their own orientation changes.
void VekMathMarcher::FollowOrientation(const Node& next) {
  double t[kRoom];
  if (s_.EvalTangent(next.x, t) == VekMathOK && VekMathDot(n_, t, next.t) < 0) s_.orientation_ = -s_.orientation_;
}

// Where no step succeeds: a singular point of the curve lies ahead, and the curve goes on behind it.
bool VekMathMarcher::StepAcross(Node& next) {
  const double reach = std::max(h_, 100 * settings_.minStep);
  double place[kRoom], way[kRoom], f[kRoom], norm;
  for (int k = 0; k < n_; ++k) place[k] = now_.x[k];
  if (!VekMathFindSingularPlace(s_, reach, place)) return false;
  for (int k = 0; k < n_; ++k) way[k] = place[k] - now_.x[k];
  const double distance = std::sqrt(VekMathDot(n_, way, way));
  s_.Eval(place, f, &corrector_.J);
  if (!s_.IsNull(place, f, norm, &corrector_.J)) return false;
  // A march that stands on it, but for rounding, may have it on any side.
  if (distance > epsg_ && VekMathDot(n_, way, now_.t) < 0.5 * distance) return false;
  const double shortest = std::max({distance, 10 * settings_.minStep, 1e-3 * h_});
  for (const double beyond : {1.0, 2.0, 4.0, 8.0, 16.0}) {
    next = Node();
    for (int k = 0; k < n_; ++k) next.x[k] = place[k] + beyond * shortest * now_.t[k];
    if (!corrector_.Run(next.x, now_.t)) continue;
    corrector_.Tangent(next.t);
    if (VekMathDot(n_, next.t, now_.t) < std::cos(kMaxTurn)) continue;
    next.sign = corrector_.sign;
    std::copy_n(place, n_, meeting_);
    hasMeeting_ = true;
    h_ = shortest;
    return true;
  }
  // A cusp: the curve turns back. With the attribute the point itself is the end.
  if (!settings_.singularity) return false;
  next = Node();
  std::copy_n(place, n_, next.x);
  for (int k = 0; k < n_; ++k) next.t[k] = distance > 0 ? way[k] / distance : now_.t[k];
  std::copy_n(place, n_, meeting_);
  hasMeeting_ = true;
  return true;
}

// Whether the derivatives of the equations jump between two places close together. At a singular point the direction of
// the curve changes at once, too, but the derivatives change evenly: beside both places as much.
bool VekMathMarcher::HaveJump(const double* from, const double* to) {
  constexpr double kBeside = 5, kMost = 2;  // ways between the places; times as much on the same way
  std::vector<VekMathNxNFullMatrix> J;
  for (const double at : {-kBeside, 0., 1., 1 + kBeside}) {
    double x[kRoom];
    for (int k = 0; k < n_; ++k) x[k] = std::lerp(from[k], to[k], at);
    J.emplace_back(n_);
    s_.Eval(x, corrector_.f, &J.back());
  }
  const auto measure = [&](size_t place) {
    double most = 0;
    for (int i = 0; i + 1 < n_; ++i) {
      double square = 0;
      for (int k = 0; k < n_; ++k) square += std::pow(J[place + 1].GetCoef(i, k) - J[place].GetCoef(i, k), 2);
      most = std::max(most, square);
    }
    return std::sqrt(most);
  };
  return measure(1) > kMost / kBeside * std::max(measure(0), measure(2));
}

// Derivatives of the equations may jump across a surface in the space of the unknowns, as normals do at the creases of
// a support. The curve bends there by any angle. The first such place within reach becomes the next point, just before
// the bend: all rows of the Jacobian jump along the surface's normal, so that the curve can be solved for beside it.
bool VekMathMarcher::FindBend(double reach, Node& next) {
  constexpr double kLeastTurn = 0.05;
  VekMathArc arc;
  Predict(reach, arc);
  VekMathNxNFullMatrix J[2] = {VekMathNxNFullMatrix(n_), VekMathNxNFullMatrix(n_)};
  const auto turn = [&](double s, VekMathNxNFullMatrix& jacobian) {
    double x[kRoom], foretold[kRoom], t[kRoom];
    arc.Point(s, x);
    arc.Tangent(s, foretold);
    s_.Eval(x, corrector_.f, &jacobian);
    VekMathImplicitSystem::VectorialProduct(jacobian, n_, t);
    const double size = std::sqrt(VekMathDot(n_, t, t));
    return size > 0 ? std::acos(std::min(1.0, std::fabs(VekMathDot(n_, t, foretold)) / size)) : 0;
  };
  const double jump = turn(reach, J[1]);
  if (!(jump > kLeastTurn)) return false;
  double low = 0, high = reach, turns[2] = {turn(0, J[0]), jump};
  while (high - low > 1e-3 * settings_.minStep) {
    // A smooth curve turns less and less between places that come together.
    if (turns[1] - turns[0] < 0.5 * jump) return false;
    const double middle = 0.5 * (low + high);
    if (middle == low || middle == high) break;
    VekMathNxNFullMatrix there(n_);
    const double own = turn(middle, there);
    const int side = own > 0.5 * jump;
    (side ? high : low) = middle;
    turns[side] = own;
    J[side] = there;
  }
  double ends[2][kRoom];
  arc.Point(low, ends[0]), arc.Point(high, ends[1]);
  if (!HaveJump(ends[0], ends[1])) return false;
  if (low <= settings_.minStep) {  // the march stands on it
    // Where solutions fill a region there is a bend behind each bend.
    if (std::exchange(hasTurned_, true)) return false;
    return TurnAtBend() && TryStep(next);
  }
  double normal[kRoom], most = 0;
  for (int i = 0; i + 1 < n_; ++i) {
    double row[kRoom];
    for (int k = 0; k < n_; ++k) row[k] = J[1].GetCoef(i, k) - J[0].GetCoef(i, k);
    const double square = VekMathDot(n_, row, row);
    if (square > most) most = square, std::copy_n(row, n_, normal);
  }
  if (!(most > 0)) return false;
  for (int k = 0; k < n_; ++k) normal[k] /= std::sqrt(most);
  next = Node();
  double along[kRoom], factor = 1;
  arc.Point(low, next.x);
  arc.Tangent(low, along);
  if (!corrector_.Run(next.x, normal) || corrector_.total > kMaxCorrection * low) return false;
  corrector_.Tangent(next.t);
  const int sense = VekMathDot(n_, next.t, along) < 0 ? -1 : 1;
  for (int k = 0; k < n_; ++k) {
    next.t[k] *= sense;
    if (next.x[k] < settings_.wide[0][k] || next.x[k] > settings_.wide[1][k]) return false;
  }
  next.sign = sense * corrector_.sign;
  next.atBend = true;
  surprise_ = Surprise(along, next.t, low);
  return Judge(next, factor) == kAccepted && now_.sign * next.sign >= 0;
}

// Continues beyond a bend that the march has reached. The direction there follows from the equations just beyond it;
// its sense follows from the orientation, which a curve keeps when it bends.
bool VekMathMarcher::TurnAtBend() {
  constexpr double kStraight = 0.9998;  // 1 degree
  const auto orientation = [this](const double* x, const double* t) {
    s_.Eval(x, corrector_.f, &corrector_.J);
    std::copy_n(t, n_, corrector_.J.GetData() + (n_ - 1) * n_);
    VekMathSmallLu lu;
    return lu.Factor(n_, corrector_.J.GetData()) ? lu.DeterminantSign() : 0;
  };
  const int sign = now_.sign != 0 ? now_.sign : orientation(now_.x, now_.t);
  for (const double reach : {settings_.minStep, 10 * settings_.minStep, 100 * settings_.minStep}) {
    double beyond[kRoom], way[kRoom];
    for (int k = 0; k < n_; ++k) beyond[k] = now_.x[k] + reach * now_.t[k];
    if (!s_.HasTangent(beyond, way)) continue;
    const int sense = sign * orientation(beyond, way);
    for (int k = 0; k < n_; ++k) way[k] *= sense;
    if (sense == 0 || VekMathDot(n_, way, now_.t) > kStraight || !HaveJump(now_.x, beyond)) continue;
    std::copy_n(way, n_, now_.t);
    nbBefore_ = calmSteps_ = 0;
    bendBefore_ = 0;
    return true;
  }
  return false;
}

// --- Supports

bool VekMathMarcher::IsOutside(int support, const double* x) const {
  for (int k = support ? settings_.supportEnd[support - 1] : 0; k < settings_.supportEnd[support]; ++k)
    if (x[k] < domain_.GetMin(k) - near_[k] || x[k] > domain_.GetMax(k) + near_[k]) return true;
  return false;
}

bool VekMathMarcher::HaveAllLeft(const double* x) const {
  for (int g = 0; g < settings_.nbSupports; ++g)
    if (settings_.mustLeave[g] && !IsOutside(g, x)) return false;
  return true;
}
