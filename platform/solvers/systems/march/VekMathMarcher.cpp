#include "VekMathMarcher.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <vector>

#include "VekMathDebug.h"
#include "VekMathInterruption.h"
#include "VekMathIntervalND.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekOzmDebugAvailable.h"
#include "VekTolerance.h"

namespace {

constexpr int kManyPoints = 1000;  // from then on a march that goes round and round is looked for
constexpr int kManySteps = 5000;   // that lead no farther than a resolution each: a region full of solutions
constexpr int kMaxStill = 60;      // steps in a row without a way: they grow faster where a march gets on
constexpr double kStill = 1e-3;    // such a step, in small lengths (Epsg)
constexpr int kMaxAttempts = 60;   // of one step: halvings from the longest to the shortest that makes sense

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
  double at, t[kVekRoom];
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
  double f[kVekRoom], norm;
  s_.Eval(now_.x, f, &corrector_.J);
  bool null = s_.IsNull(now_.x, f, norm, &corrector_.J);
  if (!null) {
    if (!corrector_.RunLeastNorm(now_.x)) return false;
    double moved[kVekRoom], outside = 0;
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
    double exact[kVekRoom];
    std::copy_n(now_.x, n_, exact);
    if (corrector_.Run(exact, now_.t)) {
      // An inexact start may lie beside a curve that passes outside the bounds.
      for (int k = 0; k < n_; ++k)
        if (const double most = s_.tolerance_->Resolution() * settings_.unit[k];
            exact[k] < settings_.wide[0][k] - most || exact[k] > settings_.wide[1][k] + most)
          return false;
      std::copy_n(exact, n_, now_.x);
      double t[kVekRoom];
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
    double exact[kVekRoom];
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

  nbConstraints_ = std::clamp(s_.GetNumberOfWatchedConstraints(), 0, kVekRoom * 4);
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
  double t[kVekRoom];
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
    const double length = VekMathNorm(n_, direction);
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
  double end[kVekRoom], tangent[kVekRoom];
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
  const double noise = 1e3 * DBL_EPSILON * VekMathNorm(n_, now_.x);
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
      double normal[kVekRoom];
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
      if (h <= shortest && !crossed && TurnsAtCrossing(next)) return false;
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

void VekMathMarcher::AppendInside(const double* x, const double* t) {
  double inside[kVekRoom];
  for (int k = 0; k < n_; ++k) inside[k] = std::clamp(x[k], settings_.wide[0][k], settings_.wide[1][k]);
  Append(inside, t);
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
