// Where a step crosses a border of the domain, and how the march lands there.

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <utility>
#include <vector>

#include "VekMathIntervalND.h"
#include "VekMathMarcher.h"
#include "VekTolerance.h"

namespace {

// Of a cosine: only a tangent that differs less from the one foretold can't be that of a branch that crosses there.
constexpr double kAsForetold = 1e-6;
constexpr double kFlat = 0.2;    // ... where a foretold curve may well cross it, and the real one not
constexpr double kTouch = 1e-4;  // smallest over largest pivot: the curve reaches a border twice there, close together

}  // namespace

// Whether a curve that is on a border at a place of the arc, or nearly so, passes it by more than the tolerance before
// it bends back.
bool VekMathMarcher::GoesOut(const VekMathArc& arc, double at, int border) const {
  const int k = border / 2;
  const double sign = border % 2 ? 1 : -1, bend = sign * (2 * arc.c[2][k] + at * 6 * arc.c[3][k]);
  double along[kVekRoom];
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
      double along[kVekRoom];
      arc.Tangent(s, along);
      const double sine = std::fabs(GetSine(along, k));
      if (sine > most) most = sine, steepest = {s, 2 * k + side, false, bound};
    }
  }
  if (isForetold && found.border >= 0 && found.border != steepest.border && steepest.border >= 0) {
    double along[kVekRoom];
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
  double touch[kVekRoom], norm = 0;
  std::copy_n(x, n_, touch);
  const bool isSolved = corrector_.Run(x, along, k);
  if (isSolved && corrector_.pivots > kTouch) return true;
  double guess[kVekRoom];
  std::copy_n(touch, n_, guess);
  if (!VekMathFindTouch(s_, k, now_.x, touch) || !s_.IsNull(touch, norm)) return isSolved;
  std::copy_n(touch, n_, x);
  if (!corrector_.Run(x, along, k)) return false;
  for (int j = 0; j < n_; ++j) guess[j] -= x[j];
  corrector_.total = VekMathNorm(n_, guess);
  return isSharp = true;
}

// Moves a place on the bound of unknown k to where another branch crosses the curve on it.
bool VekMathMarcher::FindCrossingOnBound(const VekMathArc& arc, int k, double* x) {
  double place[kVekRoom], norm;
  std::copy_n(x, n_, place);
  if (!VekMathFindSingularPlace(s_, arc.length, place) || std::fabs(place[k] - x[k]) > near_[k] ||
      !s_.IsNull(place, norm))
    return false;
  place[k] = x[k];
  for (int j = 0; j < n_; ++j) x[j] -= place[j];
  corrector_.total = VekMathNorm(n_, x);
  std::copy_n(place, n_, x);
  return true;
}

// Beside a crossing the equations hold as well as on it, but for rounding: a search along the bound ends anywhere
// there. Moves such a place onto the crossing.
void VekMathMarcher::RefineCrossingOnBound(const VekMathArc& arc, int k, double* x) {
  const double total = corrector_.total;
  double place[kVekRoom];
  std::copy_n(x, n_, place);
  if (FindCrossingOnBound(arc, k, place) && corrector_.total <= s_.tolerance_->Resolution()) std::copy_n(place, n_, x);
  corrector_.total = total;
}

// Solves for the point of the curve on the bound that the arc crosses.
bool VekMathMarcher::Land(const VekMathArc& arc, Crossing crossing, Node& next) {
  for (int round = 0; round <= n_; ++round) {
    const int k = crossing.border / 2;
    double guess[kVekRoom], along[kVekRoom];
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
      double t[kVekRoom];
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
      double t[kVekRoom];
      const bool hasTangent = s_.HasTangent(next.x, t, &corrector_.J);
      if (!hasTangent) RefineCrossingOnBound(arc, k, next.x);
      if (hasTangent) {
        const int sense = VekMathDot(n_, t, along) >= 0 ? 1 : -1;
        for (int j = 0; j < n_; ++j) next.t[j] = sense * t[j];
        double closed[kVekRoom * kVekRoom];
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
    double beside[kVekRoom], norm;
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
