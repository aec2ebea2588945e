#include <algorithm>
#include <cfloat>
#include <cmath>
#include <functional>
#include <utility>

#include "VekMathInterruption.h"
#include "VekMathIntervalND.h"
#include "VekMathMarch.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekMathSquareProblem.h"
#include "VekReportIf.h"
#include "VekTolerance.h"

namespace {

bool IsUsable(const VekMathIntervalND& domain, int n) {
  if (domain.GetDimension() != n) return false;
  for (int k = 0; k < n; ++k)
    if (!(domain.GetMin(k) <= domain.GetMax(k))) return false;
  return true;
}

bool IsFinite(int n, const double* x) {
  for (int k = 0; k < n; ++k)
    if (!std::isfinite(x[k])) return false;
  return true;
}

// The system closed by a plane.
class PlaneProblem : public VekMathSquareProblem {
 public:
  PlaneProblem(VekMathImplicitSystem& system, const double* normal, double offset)
      : VekMathSquareProblem(system.GetNumberOfUnknowns()), system_(system), normal_(normal), offset_(offset), J_(n) {}
  void Eval(const double* x, double* f, double* J) override {
    if (J) {
      system_.Eval(x, f, &J_);
      std::copy_n(J_.GetData(), (n - 1) * n, J);
      std::copy_n(normal_, n, J + (n - 1) * n);
    } else {
      system_.Eval(x, f);
    }
    f[n - 1] = VekMathDot(n, normal_, x) + offset_;
  }
  bool IsNull(const double* x, const double* f, double& norm, const double* J) override {
    if (J) std::copy_n(J, (n - 1) * n, J_.GetData());
    double size = std::fabs(offset_);
    for (int k = 0; k < n; ++k) size += std::fabs(normal_[k] * x[k]);
    return system_.IsNull(x, f, norm, J ? &J_ : nullptr) && std::fabs(f[n - 1]) <= 1e-12 * size + DBL_MIN;
  }

 private:
  VekMathImplicitSystem& system_;
  const double* normal_;
  const double offset_;
  VekMathNxNFullMatrix J_;
};

}  // namespace

VekMathDiagnostic VekMathImplicitSystem::SolveOnHyperPlane(const VekMathIntervalND& domain, const double* normal,
                                                           double offset, double* x, unsigned char) {
  if (VekReportIf(!normal || !x)) return VekMathNullVector;
  VekMathInterruption::Check();  // many callers visit whole tracks
  const int n = dimension_;
  if (!IsUsable(domain, n)) return VekMathInvalidDomain;
  const double length = VekMathNorm(n, normal);
  if (!(length > 0) || !std::isfinite(length) || !std::isfinite(offset)) return VekMathNullVector;
  if (!IsFinite(n, x)) return VekMathNoConvergence;
  double unit[kVekRoom], at[kVekRoom];
  for (int k = 0; k < n; ++k) unit[k] = normal[k] / length;
  const double distance = offset / length;
  // Straight onto the plane, then Newton's method inside it: nearly always enough.
  const double off = VekMathDot(n, unit, x) + distance;
  for (int k = 0; k < n; ++k) at[k] = x[k] - off * unit[k];
  VekMathCorrector corrector(*this);
  if (corrector.Run(at, unit)) {
    const double rest = VekMathDot(n, unit, at) + distance;  // rounding of many steps
    for (int k = 0; k < n; ++k) at[k] -= rest * unit[k];
    const double epsg = tolerance_->Epsg();
    if (domain.ContainsPoint(at, epsg)) {
      for (int k = 0; k < n; ++k) x[k] = std::clamp(at[k], domain.GetMin(k), domain.GetMax(k));
      return VekMathOK;
    }
  }
  double low[kVekRoom], high[kVekRoom];
  for (int k = 0; k < n; ++k) {
    low[k] = domain.GetMin(k);
    high[k] = domain.GetMax(k);
  }
  PlaneProblem problem(*this, unit, distance);
  VekMathBoxNewton newton;
  newton.Run(problem, low, high, x);
  return newton.solved ? VekMathOK : VekMathNoConvergence;
}

VekMathDiagnostic VekMathImplicitSystem::SolveSafeOnHyperPlane(const VekMathIntervalND& domain, const double* normal,
                                                               double offset, double* x, unsigned char flag) {
  if (VekReportIf(!normal || !x)) return VekMathNullVector;
  const int n = dimension_;
  double at[kVekRoom];
  std::copy_n(x, n, at);
  const VekMathDiagnostic direct = SolveOnHyperPlane(domain, normal, offset, at, flag);
  if (direct != VekMathNoConvergence) {
    if (direct == VekMathOK) std::copy_n(at, n, x);
    return direct;
  }
  // The plane is moved from the start to its place by steps that the correction can follow.
  const double length = VekMathNorm(n, normal);
  double solved[kVekRoom], unit[kVekRoom];
  for (int k = 0; k < n; ++k) unit[k] = normal[k] / length;
  std::copy_n(x, n, solved);
  VekMathCorrector corrector(*this);
  if (!IsFinite(n, x) || !(corrector.Run(solved, unit) || corrector.RunLeastNorm(solved)) ||
      !domain.ContainsPoint(solved, tolerance_->Epsg())) {
    std::copy_n(at, n, x);
    return VekMathNoConvergence;
  }
  const double target = -offset / length;
  double part = 0.25;
  for (int i = 0; i < 200; ++i) {
    const double left = target - VekMathDot(n, unit, solved);
    if (std::fabs(left) <= 16 * DBL_EPSILON * (std::fabs(target) + tolerance_->Scale())) {
      for (int k = 0; k < n; ++k) x[k] = std::clamp(solved[k], domain.GetMin(k), domain.GetMax(k));
      return VekMathOK;
    }
    double t[kVekRoom];
    if (!corrector.Run(solved, unit)) break;
    corrector.Tangent(t);
    const double along = VekMathDot(n, t, unit);
    if (!(std::fabs(along) > 1e-6)) break;  // the curve runs inside the plane: it turns back before the target
    std::copy_n(solved, n, at);
    for (int k = 0; k < n; ++k) at[k] += part * left / along * t[k];
    const double off = VekMathDot(n, unit, at) - VekMathDot(n, unit, solved) - part * left;
    for (int k = 0; k < n; ++k) at[k] -= off * unit[k];
    double moved = 0;
    if (corrector.Run(at, unit) && domain.ContainsPoint(at, tolerance_->Epsg())) {
      for (int k = 0; k < n; ++k) moved += (at[k] - solved[k]) * (at[k] - solved[k]);
      if (corrector.total <= 0.5 * std::sqrt(moved) + tolerance_->Epsg()) {
        std::copy_n(at, n, solved);
        part = std::min(1.0, 2 * part);
        continue;
      }
    }
    part *= 0.25;
    if (part < 1e-6) break;
  }
  double before = 0, after = 0;
  IsNull(x, before);
  IsNull(solved, after);
  if (after <= before)
    for (int k = 0; k < n; ++k) x[k] = std::clamp(solved[k], domain.GetMin(k), domain.GetMax(k));
  return VekMathNoConvergence;
}

int VekMathImplicitSystem::ComputeMiddlePoint(const double* P0, const double* P1, double* m, double* work,
                                              const VekMathIntervalND& domain, double weight) {
  double own[kVekRoom];
  if (!work) work = own;
  for (int k = 0; k < dimension_; ++k) {
    const double length = state_->settings.distortion[k];  // the plane stands upright in lengths
    work[k] = (P1[k] - P0[k]) * length * length;
    m[k] = weight * P0[k] + (1 - weight) * P1[k];
  }
  return SolveOnHyperPlane(domain, work, -VekMathDot(dimension_, work, m), m);
}

// --- Constraints: their zeros are looked for along the curve, by values alone.

namespace {

// The curve near a point, by the distance along a direction there.
class Along {
 public:
  // `lengths`: what a unit of each unknown is worth.
  Along(VekMathImplicitSystem& system, const double* lengths, const double* x, const double* t)
      : n_(system.GetNumberOfUnknowns()), x_(x), t_(t), system_(system), corrector_(system) {
    for (int k = 0; k < n_; ++k) normal_[k] = lengths[k] * lengths[k] * t[k];
  }
  bool At(double s, double* x) {
    for (int k = 0; k < n_; ++k) x[k] = x_[k] + s * t_[k];
    // Beside a crossing of branches corrections may seem to have come to their end far from the curve.
    return corrector_.Run(x, normal_) && corrector_.left <= system_.GetTolerance().Resolution();
  }

 private:
  const int n_;
  const double *x_, *t_;
  double normal_[kVekRoom];
  const VekMathImplicitSystem& system_;
  VekMathCorrector corrector_;
};

// Two places of the curve at which a constraint has opposite signs.
struct Change {
  double low[kVekRoom], high[kVekRoom], gLow, gHigh;
};

// In lengths.
double MeasureChord(int n, const double* lengths, const Change& change) {
  double square = 0;
  for (int k = 0; k < n; ++k) square += std::pow((change.high[k] - change.low[k]) * lengths[k], 2);
  return std::sqrt(square);
}

// Narrows the chord between both, each trial corrected onto the curve. Returns false where the curve is not found
// beside what is left of the chord, because it bends too sharply.
bool NarrowAlongChord(VekMathImplicitSystem& system, const double* lengths, double largest,
                      const std::function<double(const double*)>& eval, Change& change) {
  const int n = system.GetNumberOfUnknowns();
  const double length = MeasureChord(n, lengths, change);
  double start[kVekRoom], chord[kVekRoom], trial[kVekRoom], size = 0;
  for (int k = 0; k < n; ++k) {
    start[k] = change.low[k], chord[k] = (change.high[k] - change.low[k]) / length;
    size = std::max(size, std::fabs(start[k] * lengths[k]));
  }
  const double noise = 8 * DBL_EPSILON * std::max(size, length);
  Along curve(system, lengths, start, chord);
  double low = 0, high = length, wLow = change.gLow, wHigh = change.gHigh;
  int kept = 0;  // rounds in a row that moved the same end
  for (int i = 0; i < 100 && high - low > noise; ++i) {
    // The zero of the chord, whose resting end loses weight; the middle where that is too slow.
    double s = low - wLow * (high - low) / (wHigh - wLow);
    if (i % 4 == 3 || !(s > low && s < high)) s = 0.5 * (low + high);
    s = std::clamp(s, low + 0.25 * noise, high - 0.25 * noise);
    // Near a sharp bend the curve may not pass everywhere beside the chord; what lies farther away is another branch.
    const auto isBeside = [&] {
      double square = 0;
      for (int k = 0; k < n; ++k) square += std::pow((trial[k] - start[k] - s * chord[k]) * lengths[k], 2);
      return square <= length * length;
    };
    bool isFound = curve.At(s, trial) && isBeside();
    for (const double part : {0.5, 0.75, 0.25, 0.06, 0.015, 0.004})
      if (!isFound) s = std::lerp(low, high, part), isFound = curve.At(s, trial) && isBeside();
    if (!isFound) return false;
    const double value = eval(trial);
    if ((value < 0) == (change.gLow < 0)) {
      low = s, change.gLow = wLow = value;
      std::copy_n(trial, n, change.low);
      kept = kept > 0 ? kept + 1 : 1;
      if (kept > 1) wHigh *= 0.5;
    } else {
      high = s, change.gHigh = wHigh = value;
      std::copy_n(trial, n, change.high);
      kept = kept < 0 ? kept - 1 : -1;
      if (kept < -1) wLow *= 0.5;
    }
    if (std::fabs(value) <= 4 * DBL_EPSILON * largest && value >= 0) break;
  }
  return true;
}

}  // namespace

int VekMathImplicitSystem::FindConstraintChangeOfSign(const VekMathIntervalND& domain, const double* xa, double ga,
                                                      const double* xb, double gb, const double* xc, double gc,
                                                      double* x, double& g) {
  if (ga >= 0 && gb < 0) return FindConstraintChangeOfSign(domain, xa, ga, xb, gb, x, g);
  return FindConstraintChangeOfSign(domain, xb, gb, xc, gc, x, g);
}

// The result lies on the side where the constraint is not negative.
int VekMathImplicitSystem::FindConstraintChangeOfSign(const VekMathIntervalND&, const double* xa, double ga,
                                                      const double* xc, double gc, double* x, double& g) {
  if ((ga < 0) == (gc < 0)) return -1;
  Change change{{}, {}, ga, gc};
  std::copy_n(xa, dimension_, change.low);
  std::copy_n(xc, dimension_, change.high);
  const double* const lengths = state_->settings.distortion;
  double left = MeasureChord(dimension_, lengths, change);
  if (!(left > 0)) return -1;
  const auto eval = [this](const double* at) {
    double value = 0;
    EvalWatchedConstraint(state_->soughtConstraint, at, value);
    return value;
  };
  // What is left has a chord of its own, beside which the curve may go on.
  constexpr double kLeastGain = 0.01;
  while (!NarrowAlongChord(*this, lengths, std::max(std::fabs(ga), std::fabs(gc)), eval, change)) {
    const double former = std::exchange(left, MeasureChord(dimension_, lengths, change));
    if (!(left > 0) || left > (1 - kLeastGain) * former) break;
  }
  const bool lowAllowed = ga >= 0;
  std::copy_n(lowAllowed ? change.low : change.high, dimension_, x);
  g = lowAllowed ? change.gLow : change.gHigh;
  return 0;
}

// From two places of the curve where the active constraint has opposite signs to the zero between them: `at` and its
// value `g` become the better end of what is left.
void VekMathImplicitSystem::NarrowToConstraint(double* at, double& g, const double* beyond, double gBeyond) {
  const int n = dimension_;
  double low[kVekRoom], high[kVekRoom], gLow = g, gHigh = gBeyond;
  std::copy_n(at, n, low);
  std::copy_n(beyond, n, high);
  for (int round = 0; round < 100; ++round) {
    double chord[kVekRoom], length = 0, trial[kVekRoom], value = 0;
    for (int k = 0; k < n; ++k) {
      chord[k] = high[k] - low[k];
      length += chord[k] * chord[k];
    }
    length = std::sqrt(length);
    if (!(length > 8 * DBL_EPSILON * std::max(tolerance_->Scale(), VekMathNorm(n, low)))) break;
    for (double& c : chord) c /= length;
    double part = round % 3 == 2 ? 0.5 : std::clamp(gLow / (gLow - gHigh), 1e-3, 1 - 1e-3);
    Along curve(*this, state_->settings.distortion, low, chord);
    if (!curve.At(part * length, trial) && !curve.At(0.5 * length, trial)) break;
    EvalConstraint(trial, value);
    if ((value < 0) == (gLow < 0)) {
      std::copy_n(trial, n, low);
      gLow = value;
    } else {
      std::copy_n(trial, n, high);
      gHigh = value;
    }
    if (value == 0) break;
  }
  const bool lower = std::fabs(gLow) <= std::fabs(gHigh);
  std::copy_n(lower ? low : high, n, at);
  g = lower ? gLow : gHigh;
}

VekMathDiagnostic VekMathImplicitSystem::SolveOnConstraint(const VekMathIntervalND& domain, double* x, unsigned char) {
  if (VekReportIf(!x)) return VekMathNullVector;
  const int n = dimension_;
  if (!IsUsable(domain, n)) return VekMathInvalidDomain;
  if (!IsFinite(n, x)) return VekMathNoConvergence;
  double at[kVekRoom], t[kVekRoom], g = 0;
  std::copy_n(x, n, at);
  VekMathCorrector corrector(*this);
  double norm = 0;
  if (!IsNull(at, norm) && !corrector.RunLeastNorm(at)) return VekMathNoConvergence;
  if (EvalTangent(at, t) != VekMathOK) return VekMathNullVector;
  EvalConstraint(at, g);
  const double largest = std::max(std::fabs(g), tolerance_->Scale());
  constexpr double kLeastGain = 1e-3;
  // Steps along the curve towards smaller values, secant by secant, until the sign changes or the zero is reached.
  double step = 1e-3 * tolerance_->Scale(), next[kVekRoom], gNext = 0, gBack = 0;
  for (int i = 0; i < 100; ++i) {
    if (std::fabs(g) <= 8 * DBL_EPSILON * largest) break;
    bool moved = false, shortened = false;
    for (int halving = 0; halving < 30 && !moved; ++halving) {
      Along curve(*this, state_->settings.distortion, at, t);
      moved = curve.At(step, next);
      if (moved) EvalConstraint(next, gNext);
      if (moved && std::fabs(gNext) >= std::fabs(g) && (gNext < 0) == (g < 0)) {
        double back[kVekRoom];  // the other way?
        if (curve.At(-step, back)) {
          EvalConstraint(back, gBack);
          if (std::fabs(gBack) < std::fabs(g) || (gBack < 0) != (g < 0)) {
            std::copy_n(back, n, next);
            gNext = gBack;
            step = -step;
            continue;
          }
        }
        moved = false;
      }
      if (!moved) step *= 0.25, shortened = true;
    }
    if (!moved) break;
    if ((gNext < 0) != (g < 0)) {
      NarrowToConstraint(at, g, next, gNext);
      break;
    }
    // The value turns back close by, and is far from zero there.
    if (shortened && std::fabs(g) - std::fabs(gNext) < kLeastGain * std::fabs(g)) break;
    // The secant's zero, not too far at once.
    const double slope = (gNext - g) / step;
    double direction[kVekRoom];
    if (EvalTangent(next, direction) != VekMathOK) break;
    const double sense = VekMathDot(n, direction, t) < 0 ? -1 : 1;
    for (int k = 0; k < n; ++k) t[k] = sense * direction[k];
    std::copy_n(next, n, at);
    g = gNext;
    const double wished = slope != 0 ? -g / slope : 2 * step;
    step = std::clamp(1.01 * wished, -20 * std::fabs(step), 20 * std::fabs(step));
    if (std::fabs(step) < 1e-15 * tolerance_->Scale()) break;
  }
  const bool solved = std::fabs(g) <= 1e-9 * largest;
  if (solved && domain.ContainsPoint(at, tolerance_->Epsg())) {
    for (int k = 0; k < n; ++k) x[k] = std::clamp(at[k], domain.GetMin(k), domain.GetMax(k));
    return VekMathOK;
  }
  if (solved) std::copy_n(at, n, currentPoint_);  // for the public form, which returns the border
  if (domain.ContainsPoint(at, 0)) std::copy_n(at, n, x);
  return solved ? VekMathOutOfDomain : VekMathNoConvergence;
}

VekMathDiagnostic VekMathImplicitSystem::SolveOnConstraint_Public(const VekMathIntervalND& domain, double* x,
                                                                  int& border) {
  border = -1;
  if (VekReportIf(!x)) return VekMathNullVector;
  double start[kVekRoom];
  std::copy_n(x, dimension_, start);
  const VekMathDiagnostic diagnostic = SolveOnConstraint(domain, x, 0);
  if (diagnostic != VekMathOutOfDomain) return diagnostic;
  double part = 0;
  int face = -1;
  if (domain.Intersection(start, currentPoint_, part, face)) border = face;
  for (int k = 0; border < 0 && k < dimension_; ++k) {  // a start that is outside itself
    if (currentPoint_[k] < domain.GetMin(k)) border = 2 * k;
    if (currentPoint_[k] > domain.GetMax(k)) border = 2 * k + 1;
  }
  return diagnostic;
}

// --- Singular points

VekMathDiagnostic VekMathImplicitSystem::SolveOnBifurcation(const VekMathIntervalND& domain, double* x, double* y,
                                                            unsigned char) {
  if (VekReportIf(!x)) return VekMathNullVector;
  const int n = dimension_;
  if (!IsUsable(domain, n)) return VekMathInvalidDomain;
  double at[kVekRoom], norm = 0;
  std::copy_n(x, n, at);
  const double reach = std::max(0.1 * domain.Width() / n, tolerance_->Resolution());
  if (!IsFinite(n, x) || !VekMathFindSingularPlace(*this, reach, at) || !IsNull(at, norm)) return VekMathNoConvergence;
  if (!domain.ContainsPoint(at, tolerance_->Epsg())) return VekMathOutOfDomain;
  double way[kVekRoom], length = 0;
  for (int k = 0; k < n; ++k) {
    way[k] = at[k] - x[k];
    length += way[k] * way[k];
    x[k] = std::clamp(at[k], domain.GetMin(k), domain.GetMax(k));
  }
  length = std::sqrt(length);
  if (y && length > tolerance_->MinLength())
    for (int k = 0; k < n; ++k) y[k] = way[k] / length;
  return VekMathOK;
}

VekMathDiagnostic VekMathImplicitSystem::SolveOnBorderSingularity(const VekMathIntervalND& domain, double* x) {
  if (VekReportIf(!x)) return VekMathNullVector;
  const int n = dimension_;
  if (!IsUsable(domain, n)) return VekMathInvalidDomain;
  if (!IsFinite(n, x)) return VekMathNoConvergence;
  double best[kVekRoom], least = DBL_MAX;
  for (int k = 0; k < n; ++k)
    for (int side = 0; side < 2; ++side) {
      double at[kVekRoom];
      std::copy_n(x, n, at);
      at[k] = side ? domain.GetMax(k) : domain.GetMin(k);
      VekMathCorrector corrector(*this);
      if (!corrector.RunLeastNorm(at, k) || !domain.ContainsPoint(at, tolerance_->Epsg())) continue;
      // Singular, or along the bound: the tangent has no part across it.
      double t[kVekRoom];
      if (EvalTangent(at, t) == VekMathOK && !singular_ && std::fabs(t[k]) > tolerance_->AngularTolerance()) continue;
      double square = 0;
      for (int j = 0; j < n; ++j) square += (at[j] - x[j]) * (at[j] - x[j]);
      if (square >= least) continue;
      least = square;
      std::copy_n(at, n, best);
      for (int j = 0; j < n; ++j) onBound_[j] = j == k;
    }
  if (least == DBL_MAX) return VekMathNoConvergence;
  for (int k = 0; k < n; ++k) x[k] = std::clamp(best[k], domain.GetMin(k), domain.GetMax(k));
  return VekMathOK;
}

VekMathDiagnostic VekMathImplicitSystem::SolveOnBorderBifurcation(const VekMathIntervalND& domain, double tol,
                                                                  double* x, bool) {
  const double kept = epsSol_;
  if (tol > 0) epsSol_ = tol;
  const VekMathDiagnostic diagnostic = SolveOnBorderSingularity(domain, x);
  epsSol_ = kept;
  return diagnostic;
}

// --- Whether a point lies on a track

// The largest angle between a chord of a track, from point i on, and its neighbours. `square`: its length, squared.
static double GetTurn(const VekMathSetOfPointsND& track, int i, const double* lengths, const double* chord,
                      double square) {
  const int n = track.GetDimension();
  double turn = 0;
  for (const int j : {i - 1, i + 1}) {
    if (j < 0 || j + 1 >= track.GetNumberOfPoints()) continue;
    double other[kVekRoom];
    for (int k = 0; k < n; ++k) other[k] = (track[j + 1][k] - track[j][k]) * lengths[k];
    const double size = std::sqrt(VekMathDot(n, other, other) * square);
    if (size > 0) turn = std::max(turn, std::acos(std::clamp(VekMathDot(n, other, chord) / size, -1.0, 1.0)));
  }
  return turn;
}

// Whether x is too far from the box of two points of a track to lie on the arc between them.
static bool IsOutside(int n, const double* p, const double* q, const double* x, double epsg) {
  double ways = 0, beyond = 0;
  for (int k = 0; k < n; ++k) {
    ways += std::fabs(q[k] - p[k]);
    beyond = std::max({beyond, std::min(p[k], q[k]) - x[k], x[k] - std::max(p[k], q[k])});
  }
  return beyond > epsg + VekMathTrackBox::kMostBulge * ways;
}

VekMathTrackBox::VekMathTrackBox(const VekMathSetOfPointsND& stretch)
    : n_(stretch.GetDimension()), isPoint_(stretch.GetNumberOfPoints() == 1) {
  stretch.GetPoint(0, low_), stretch.GetPoint(0, high_);
  for (int i = 1; i < stretch.GetNumberOfPoints(); ++i)
    for (int k = 0; k < n_; ++k)
      low_[k] = std::min(low_[k], stretch[i][k]), high_[k] = std::max(high_[k], stretch[i][k]);
}

void VekMathTrackBox::Join(const VekMathTrackBox& other) {
  isPoint_ = isPoint_ || other.isPoint_;
  for (int k = 0; k < n_; ++k)
    low_[k] = std::min(low_[k], other.low_[k]), high_[k] = std::max(high_[k], other.high_[k]);
}

bool VekMathTrackBox::MayContain(const double* x, const double* lengths, double epsg) const {
  if (isPoint_) return true;
  double ways = 0, beyond = 0;
  for (int k = 0; k < n_; ++k) {
    ways += (high_[k] - low_[k]) * lengths[k];
    beyond = std::max(beyond, std::max(low_[k] - x[k], x[k] - high_[k]) * lengths[k]);
  }
  return !(beyond > epsg + kMostBulge * ways);
}

// The distance of x from the chord between two points. `chordSquare`: its length, squared.
static double GetDistanceFromChord(int n, const double* p, const double* q, const double* x, double* chord,
                                   double& chordSquare) {
  double off[kVekRoom], cc = 0, cx = 0, square = 0;
  for (int k = 0; k < n; ++k) {
    chord[k] = q[k] - p[k];
    off[k] = x[k] - p[k];
    cc += chord[k] * chord[k];
    cx += chord[k] * off[k];
  }
  const double part = cc > 0 ? std::clamp(cx / cc, 0.0, 1.0) : 0;
  for (int k = 0; k < n; ++k) {
    off[k] -= part * chord[k];
    square += off[k] * off[k];
  }
  chordSquare = cc;
  return std::sqrt(square);
}

// The distance of x from the arc between two points with these tangents. `on`: the place of the arc nearest to x, and
// `direction` that of the arc there.
static double GetDistanceFromArc(int n, const double* p, const double* t0, const double* q, const double* t1,
                                 double length, const double* x, double* on, double* direction) {
  VekMathArc arc;
  arc.SetHermite(n, p, t0, q, t1, length * (1 + (1 - std::clamp(VekMathDot(n, t0, t1), -1.0, 1.0)) / 12));
  const double s = arc.Nearest(x);
  arc.Point(s, on);
  arc.Tangent(s, direction);
  double square = 0;
  for (int k = 0; k < n; ++k) square += (x[k] - on[k]) * (x[k] - on[k]);
  return std::sqrt(square);
}

// Where the equations leap, a track has the tangent of one side. On the other side it points away from the chord: there
// the arc ends as it begins.
static void StraightenBend(int n, const double* chord, double length, double* t0, double* t1) {
  constexpr double kLeast = 0.5;  // cosine: no step of a march bends as far
  const double along[2] = {VekMathDot(n, t0, chord) / length, VekMathDot(n, t1, chord) / length};
  if (!(std::min(along[0], along[1]) < kLeast && std::max(along[0], along[1]) >= kLeast)) return;
  double *const bent = along[0] < kLeast ? t0 : t1, *const other = along[0] < kLeast ? t1 : t0;
  const double twice = 2 * std::max(along[0], along[1]) / length;
  for (int k = 0; k < n; ++k) bent[k] = twice * chord[k] - other[k];
}

// Whether x lies beyond an end of an arc, of which `on` is the nearest place. `sense`: 1 at the last end, -1 at the
// first.
static bool IsBeyond(int n, const double* x, const double* on, const double* direction, const double* end, int sense,
                     double epsg) {
  double way = 0, off = 0;
  for (int k = 0; k < n; ++k) way += (x[k] - on[k]) * direction[k], off = std::max(off, std::fabs(on[k] - end[k]));
  return off <= epsg && sense * way > epsg;
}

// Whether the solution `given` is the one that the equations have beside the place `on` of an arc. `x`, `on` and
// `direction` are measured in lengths.
static bool IsSolutionBeside(VekMathImplicitSystem& system, const double* lengths, const double* given, const double* x,
                             double* on, const double* direction) {
  const int n = system.GetNumberOfUnknowns();
  double own[kVekRoom], normal[kVekRoom], across = 0;
  for (int k = 0; k < n; ++k) across += (x[k] - on[k]) * direction[k];
  for (int k = 0; k < n; ++k) on[k] += across * direction[k];
  std::copy_n(given, n, own);
  for (int k = 0; k < n; ++k) normal[k] = direction[k] * lengths[k];
  for (int k = 0; k < n; ++k) on[k] /= lengths[k];
  VekMathCorrector corrector(system);
  return corrector.Run(own, normal) && corrector.Run(on, normal) && system.EqualPoints(on, own);
}

int VekMathImplicitSystem::IsContaining(const VekMathIntervalND&, const VekMathSetOfPointsND& track, const double* x,
                                        const double* tangent) {
  constexpr double kParallel = 0.984807753012208;  // cosine of 10 degrees
  const int n = dimension_, count = track.GetNumberOfPoints();
  if (!x || track.GetDimension() != n) return 0;
  const double epsg = tolerance_->Epsg();
  const auto* vectors = dynamic_cast<const VekMathSetOfPointsNDWithVectors*>(&track);
  if (count == 1) return EqualPoints(track[0], x);
  // All is measured in lengths.
  const double* const lengths = state_->settings.distortion;
  const auto scale = [&](const double* from, double* to) {
    for (int k = 0; k < n; ++k) to[k] = from[k] * lengths[k];
  };
  const auto scaleWay = [&](double* way) {
    scale(way, way);
    const double size = VekMathNorm(n, way);
    for (int k = 0; k < n && std::fabs(size - 1) > 16 * DBL_EPSILON && size > 0; ++k) way[k] /= size;
  };
  double ends[2][kVekRoom], place[kVekRoom], along[kVekRoom];
  const double* const given = x;
  scale(x, place), x = place;
  if (tangent) scale(tangent, along), tangent = along;
  scale(track[0], ends[1]);
  for (int i = 0; i + 1 < count; ++i) {
    const double *const p = ends[i % 2 != 0 ? 0 : 1], *const q = ends[i % 2 != 0 ? 1 : 0];
    scale(track[i + 1], ends[i % 2 != 0 ? 1 : 0]);
    if (IsOutside(n, p, q, x, epsg)) continue;
    double chord[kVekRoom], square;
    const double distance = GetDistanceFromChord(n, p, q, x, chord, square), length = std::sqrt(square);
    if (distance > epsg + VekMathTrackBox::kMostBulge * length) continue;
    double direction[kVekRoom], near = distance, allowed;
    std::copy_n(chord, n, direction);
    if (vectors) {
      // The arc itself, not its chord: a track close by must not count as this one.
      double t0[kVekRoom], t1[kVekRoom], on[kVekRoom];
      vectors->GetVector(i, t0);
      vectors->GetVector(i + 1, t1);
      scaleWay(t0), scaleWay(t1);
      if (length > 0) StraightenBend(n, chord, length, t0, t1);
      if (length > 0) near = GetDistanceFromArc(n, p, t0, q, t1, length, x, on, direction);
      // Twice the larger angle with the chord: the ends of an arc that bends both ways may be parallel.
      const double least = length > 0 ? std::min(VekMathDot(n, t0, chord), VekMathDot(n, t1, chord)) / length : 1;
      const double turn = 2 * std::acos(std::clamp(least, -1.0, 1.0));
      allowed = epsg + 0.05 * length * turn / 8;
      // Where the curve bends more at one place than at others, the arc is only near it: the equations decide. They
      // have solutions beyond the ends of the arc, too: these lie on the next one, or beyond the track.
      const bool isBeyond = IsBeyond(n, x, on, direction, p, -1, epsg) || IsBeyond(n, x, on, direction, q, 1, epsg);
      if (double norm; near > allowed && length > 0 && !isBeyond && IsNull(given, norm) &&
                       IsSolutionBeside(*this, lengths, given, x, on, direction))
        near = 0;
    } else {
      // The sagitta that follows from neighbouring chords.
      allowed = epsg + length * GetTurn(track, i, lengths, chord, square) / 8;
    }
    if (near > allowed) continue;
    if (tangent) {
      const double size = std::sqrt(VekMathDot(n, direction, direction) * VekMathDot(n, tangent, tangent));
      if (size > 0 && std::fabs(VekMathDot(n, direction, tangent)) < kParallel * size) continue;
    }
    return 1;
  }
  return 0;
}
