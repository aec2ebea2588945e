/*
 * Describes a curve in a given frame by polynomials with known errors, cut on demand. The
 * constructor only bounds the arcs and builds a binary tree of runs over them, so that a search
 * can drop far arcs by their ranges. GetPieces lets Cut split an arc when it is first asked for,
 * and Cut accepts or halves a piece by the misfit that FindForms and FindRadius report. Eval goes
 * back to the curve itself for derivatives. The noise level must be final before the first cut,
 * because it enters those misfits.
 */
#include "VekProfilePieces.h"

#include <algorithm>
#include <cmath>

#include "SolveFunctionX.h"
#include "VekCrvLimits.h"
#include "VekCurve.h"
#include "VekFormulaBreaks.h"
#include "VekMathBernsteinKernel.h"
#include "VekMathConstants.h"
#include "VekMathFunctionX.h"
#include "VekMathSetOfPointsND.h"
#include "VekProfileCoordinateX.h"
#include "VekTolerance.h"
#include "VekWinding.h"

namespace {

// Halving alone gets down to 1/16384 of an arc at this depth.
constexpr int kMostHalvings = 14;  // what is not smooth then is a kink
constexpr int kMostKinks = 32;     // of one arc; behind them, what is not smooth is searched as it is
// The allowed error of a form, relative to the size of the piece, and how many times more is allowed where halving the
// piece does not help, because the curve itself is not more exact.
constexpr double kGoodFit = 1e-9, kFair = 1e3, kHelp = 0.3;
// Values and slopes at 6 samples are 12 conditions on a form; 3 checks in each of the 5 gaps bring
// kPlaces to 21.
constexpr int kSamples = 6, kChecks = 3;

// The Lobatto points, then places between them where a form is checked.
constexpr int kPlaces = kSamples + (kSamples - 1) * kChecks;
// The samples come first, at 0 to 5, and the checks follow at 6 to 20, at a quarter, half and
// three quarters of each gap. Index 13, for example, is the middle between samples 2 and 3.
// Callers rely on this order to take the samples as a prefix of the array.
const double* GetPlaces() {
  struct Places {
    double s[kPlaces];
    Places() {
      for (int i = 0; i < kSamples; ++i) s[i] = VekBernstein::LobattoPoint(kSamples, i);
      for (int i = 0; i + 1 < kSamples; ++i)
        for (int k = 0; k < kChecks; ++k)
          s[kSamples + i * kChecks + k] = s[i] + (s[i + 1] - s[i]) * (k + 1) / (kChecks + 1);
    }
  };
  static const Places places;
  return places.s;
}

// The form through values and slopes at the places above. Returns its error between them.
double Interpolate(const double* values, const double* slopes, double length, VekMathBernstein& form) {
  // Only the first kSamples slopes are used, so a caller may pass a shorter array of slopes than
  // of values.
  if (!form.SetSamples(kSamples, values, slopes, length)) return HUGE_VAL;
  double error = 0, size = 0;
  for (int i = kSamples; i < kPlaces; ++i) {
    error = std::max(error, std::fabs(form.Eval(GetPlaces()[i]) - values[i]));
    size = std::max(size, std::fabs(values[i]));
  }
  // The stored bound is twice the error seen, as the largest one may lie between two checks, plus
  // a share for rounding. The returned error is the plain one.
  form.error = 2 * error + 1e-15 * size;
  return error;
}

// One formula may have thousands of waves or turns. Returns places between them where there are many, in order: what
// lies between two places is treated as an arc.
std::vector<double> FindStops(const VekCurve& profile, const VekCrvLimits& limits) {
  constexpr size_t kMany = 32;
  constexpr double kTurnsAtOnce = 1;
  // A curve of several arcs gets no stops, so the constructor splits an arc only where the curve
  // has a single one.
  if (profile.GetNumberOfArcs() > 1) return {};
  const double low = limits.GetLowParam(), high = limits.GetHighParam();
  std::vector<double> stops;
  VekAddWaves(&profile, low, high, stops);
  if (const auto winding = VekWinding::Find(profile, limits)) winding->AddStops(low, high, stops, kTurnsAtOnce);
  if (stops.size() < kMany) return {};
  std::sort(stops.begin(), stops.end());
  return stops;
}

}  // namespace

VekProfilePieces::VekProfilePieces(const VekCurve& profile, const VekCrvLimits& limits, const VekMathAxis& frame,
                                   bool isTurned, const VekTolerance& tolerance)
    : profile_(profile), frame_(frame), isTurned_(isTurned), tolerance_(tolerance) {
  double low, high;
  int first, last;
  limits.GetLocalExtremities(low, high, first, last);
  arcs_.reserve(static_cast<size_t>(std::max(last - first + 1, 0)));
  // Takes the arc by value, so the caller can go on changing its own while it splits it. The noise
  // grows with the distance from the global origin: a box centred 1e5 away gives 1e-9.
  const auto add = [&](Arc arc, const VekMathBox& box) {
    FindRanges(box, frame_.GetFirstDirection(), frame_.GetSecondDirection(), arc.ranges);
    noise_ = std::max(noise_, 1e-14 * (box.GetBoxCenter() - VekMathO).Norm());
    arcs_.push_back(std::move(arc));
  };
  const std::vector<double> stops = FindStops(profile, limits);
  for (int i = first; i <= last; ++i) {
    const VekCrvLimits span = profile.GetArcLimits(i);
    // An empty arc inside is dropped, but the first and the last are kept here, because their ends
    // come from the limits and are tested below.
    if (span.IsEmpty() && i != first && i != last) continue;
    Arc arc{i,
            i == first ? low : span.GetLow().GetLocalParam(),
            i == last ? high : span.GetHigh().GetLocalParam(),
            profile.CreateParam(0., i).GetParam(),
            {},
            {},
            0};
    if (arc.high < arc.low) continue;
    const double end = arc.high;
    // Stops are global values and are made local first. An arc from 0 to 10 with stops at 4 and 7
    // becomes 0 to 4, 4 to 7 and 7 to 10, all with the same arc number. A stop within the
    // tolerance of either end is passed over, so no sliver arises.
    for (const double stop : stops) {
      const double next = stop - arc.start;
      if (next - arc.low <= tolerance.Epsg() || end - next <= tolerance.Epsg()) continue;
      arc.high = next;
      add(arc, GetBox(i, arc.low, next));
      arc.low = next, arc.high = end;
    }
    VekMathBox box;
    if (i > first && i < last)
      profile.GetArcBox(i, box);  // known to the curve
    else
      box = GetBox(i, arc.low, arc.high);
    add(arc, box);
  }
  // A binary tree over n arcs has 2n - 1 runs. Three arcs give run 0 for 0 to 2, runs 1 and 2 for
  // 0 to 1 and 2, and runs 3 and 4 for 0 and 1.
  runs_.reserve(2 * arcs_.size());
  runs_.push_back({0, GetNumberOfArcs() - 1, 0, {}});
  for (size_t i = 0; i < runs_.size(); ++i) {
    const int start = runs_[i].first, end = runs_[i].last;
    if (start >= end) continue;
    // The halves are appended next to each other, so the index of the first is enough to find
    // both. The vector grows while it is walked, which is why runs are reached by index here.
    runs_[i].halves = static_cast<int>(runs_.size());
    runs_.push_back({start, (start + end) / 2, 0, {}});
    runs_.push_back({(start + end) / 2 + 1, end, 0, {}});
  }
  // Halves have higher indices than their parent, so going backwards finds their ranges ready.
  // Without arcs the loop must not start: run 0 would then read an arc that does not exist.
  for (size_t i = arcs_.empty() ? 0 : runs_.size(); i-- > 0;) {
    Run& run = runs_[i];
    for (int k = 0; k < kCoordinates; ++k) {
      if (run.halves == 0) {
        run.ranges[k] = GetArc(run.first).ranges[k];
        continue;
      }
      const VekMathInterval &a = GetRun(run.halves).ranges[k], &b = GetRun(run.halves + 1).ranges[k];
      run.ranges[k].Set(std::min(a.GetMin(), b.GetMin()), std::max(a.GetMax(), b.GetMax()));
    }
  }
}

VekMathBox VekProfilePieces::GetBox(int arc, double low, double high) const {
  const VekMathBox box =
      profile_.GetBoundingBox(VekCrvLimits(profile_.CreateParam(low, arc), profile_.CreateParam(high, arc)));
  return box;
}

void VekProfilePieces::FindRanges(const VekMathBox& box, const VekMathVector& first, const VekMathVector& second,
                                  VekMathInterval* ranges) const {
  VekMathPoint lowest, highest;
  box.GetLow(lowest), box.GetHigh(highest);
  // The half diagonal also leads from the lowest corner to the middle, which is then seen from the
  // frame's origin.
  const VekMathVector half = 0.5 * (highest - lowest), middle = lowest + half - frame_.GetOrigin();
  const VekMathVector directions[] = {first, second, frame_.GetThirdDirection()};
  for (int i = 0; i < 3; ++i) {
    const VekMathVector& d = directions[i];
    // The farthest a corner of the box gets from its middle along d. Half sizes 3, 4, 0 and a
    // direction 0.6, 0.8, 0 give 1.8 + 3.2 = 5. The interval is rounded outward to remain a true
    // bound.
    const double reach = std::fabs(d[0]) * half[0] + std::fabs(d[1]) * half[1] + std::fabs(d[2]) * half[2];
    ranges[i] = VekMathInterval::Outward(middle * d - reach, middle * d + reach);
  }
  ranges[Radius] = sqrt(square(ranges[First]) + square(ranges[Second]));
}

const std::vector<VekProfilePieces::Piece>& VekProfilePieces::GetPieces(int i) {
  Arc& arc = arcs_[static_cast<size_t>(i)];
  // Cut leaves at least one piece, so an empty list can only mean an arc that was not cut yet.
  if (arc.pieces.empty()) {
    Cut(arc, arc.low, arc.high, 0, HUGE_VAL);
    last_.piece = nullptr;  // pieces were moved while the arc was cut
  }
  return arc.pieces;
}

const double (*VekProfilePieces::Eval(const Piece& piece, double t, int order) const)[4] {
  // A stored evaluation of higher order serves a lower one as well. The returned array belongs to
  // this object and is overwritten by the next evaluation, so it must be read before that.
  if (last_.piece == &piece && last_.t == t && last_.order >= order) return last_.jets;
  double rows[12];
  // The command has one bit per derivative: order 0 gives 1, order 1 gives 3, order 3 gives 15.
  // Each takes three numbers in rows.
  profile_.EvalArc(piece.arc, &t, 1, VekCrvEvalCommand((2 << order) - 1), rows);
  last_.piece = &piece, last_.t = t, last_.order = order;
  double(*const jets)[4] = last_.jets;
  for (int k = 0; k <= order; ++k) {
    VekMathVector v(rows + 3 * k);
    // Only the point depends on the frame's origin; its derivatives do not.
    if (k == 0) v = VekMathPoint(rows) - frame_.GetOrigin();
    jets[First][k] = v * piece.first;
    jets[Second][k] = piece.isFlat ? 0 : v * piece.second;
    jets[Height][k] = v * frame_.GetThirdDirection();
  }
  const double *x = jets[First], *y = jets[Second];
  double* const r = jets[Radius];
  // In the half-plane of a flat piece the first coordinate already is the distance from the axis,
  // and for a shift it stands in for it.
  if (piece.isFlat || !isTurned_) {
    std::copy(x, x + order + 1, r);
    return jets;
  }
  r[0] = std::hypot(x[0], y[0]);
  if (order == 0) return jets;
  // The formulas come from differentiating r * r = x * x + y * y repeatedly and dividing by r,
  // hence the guard. With x = 3, y = 4, x' = 1, y' = 0 and no second derivatives, r is 5, r' is
  // 0.6 and r'' is (1 - 0.36) / 5 = 0.128.
  if (r[0] > tolerance_.MinLength()) {
    r[1] = (x[0] * x[1] + y[0] * y[1]) / r[0];
    if (order > 1) r[2] = (x[1] * x[1] + y[1] * y[1] + x[0] * x[2] + y[0] * y[2] - r[1] * r[1]) / r[0];
    if (order > 2) r[3] = (3 * (x[1] * x[2] + y[1] * y[2] - r[1] * r[2]) + x[0] * x[3] + y[0] * y[3]) / r[0];
    return jets;
  }
  // On the axis, where only an end may stand: the limit from inside the piece.
  const double side = t - piece.low <= piece.high - t ? 1 : -1, speed = std::hypot(x[1], y[1]);
  // The distance grows from zero at the low end and falls to zero at the high end, so the speed
  // takes its sign from the nearer end.
  r[1] = side * speed;
  if (order > 1) r[2] = speed > 0 ? side * (x[1] * x[2] + y[1] * y[2]) / speed : std::hypot(x[2], y[2]);
  if (order > 2) r[3] = 0;
  return jets;
}

// --- Cutting an arc

void VekProfilePieces::Cut(Arc& arc, double low, double high, int halvings, double formerMisfit) {
  // Tries one piece over the whole interval first. Every split handles the lower part before the
  // upper one, which keeps the arc's pieces in order of their values.
  Piece piece;
  piece.arc = arc.arc, piece.low = low, piece.high = high;
  piece.first = frame_.GetFirstDirection(), piece.second = frame_.GetSecondDirection();
  // Too short to fit or to halve: such an interval goes straight to the end as a piece without
  // forms.
  const bool isShort = high - low <= tolerance_.MinLength();
  double misfit = isShort ? HUGE_VAL : FindForms(piece);
  piece.hasForms = misfit < HUGE_VAL;
  if (isTurned_) Turn(piece);
  for (int k = 0; k < 3 && piece.hasForms; ++k) {
    double least, most;
    piece.forms[k].Hull(least, most);
    piece.ranges[k].Set(least, most);
  }
  if (isTurned_ && piece.hasForms) {
    const VekMathInterval aside = piece.ranges[Second];
    // After the turn the second coordinate measures how far the piece leaves the half-plane
    // through its farthest point.
    piece.isFlat = std::max(-aside.GetMin(), aside.GetMax()) <= tolerance_.MinLength() + noise_;
    if (piece.isFlat) {
      piece.forms[Second].SetConstant(0), piece.ranges[Second].Set(0, 0);
      piece.forms[Radius] = piece.forms[First], piece.ranges[Radius] = piece.ranges[First];
    }
    // A flat piece running from -2 to 3 along its first direction is split at 0. Its negative part
    // is then turned by half a circle, so both parts have a positive distance from the axis.
    if (piece.isFlat && piece.ranges[First].GetMin() < -tolerance_.MinLength() - noise_) {
      // Where it crosses or touches the axis, other pieces begin.
      VekMathSetOfPointsND crossings(1);
      SolveFunctionX(VekProfileCoordinateX(*this, piece, First), VekMathInterval(low, high), crossings);
      // The solver may have stored an evaluation under the address of the local piece, which
      // another piece could take over later.
      last_.piece = nullptr;
      // A crossing at an end is no place to split: the next call would get nearly the same
      // interval again.
      const double margin = 1e-9 * (high - low);
      std::vector<double> ends;
      for (int i = 0; i < crossings.GetNumberOfPoints(); ++i)
        if (const double t = crossings[i][0]; t > low + margin && t < high - margin) ends.push_back(t);
      if (!ends.empty() && halvings < kMostHalvings) {
        ends.push_back(high);
        for (const double end : ends) {
          Cut(arc, low, end, halvings + 1, HUGE_VAL);
          low = end;
        }
        return;
      }
      // No split was possible, so the forms are given up and the piece is halved or kept without
      // them.
      misfit = HUGE_VAL;
    } else if (!piece.isFlat) {
      misfit = std::max(misfit, FindRadius(piece));
    }
  }
  // A misfit of 20 after one of 40 is accepted, being above 0.3 * 40 = 12: halving no longer pays.
  // A misfit of 5 is halved again. With an infinite former misfit only the strict limit of 1
  // counts.
  piece.hasForms = misfit <= 1 || (misfit <= kFair && misfit > kHelp * formerMisfit);
  if (!piece.hasForms && !isShort && halvings < kMostHalvings && arc.kinks < kMostKinks) {
    const double middle = 0.5 * (low + high);
    Cut(arc, low, middle, halvings + 1, misfit);
    Cut(arc, middle, high, halvings + 1, misfit);
    return;
  }
  if (!piece.hasForms) {
    ++arc.kinks;
    // Eval must now compute the true distance from both coordinates, even if the piece had been
    // taken for flat above.
    piece.isFlat = false;
    FindRanges(GetBox(arc.arc, low, high), piece.first, piece.second, piece.ranges);
  }
  arc.pieces.push_back(piece);
}

// Returns the error of the forms, where up to 1 is good; infinite without forms.
double VekProfilePieces::FindForms(Piece& piece) const {
  // Polynomial coordinates of moderate degree are converted directly, without sampling, and the
  // misfit is then 0. One coordinate of another kind sends all three to sampling.
  const VekMathFunctionX* c[3];
  profile_.GetArcEquation(piece.arc, c[0], c[1], c[2]);
  const VekMathInterval interval(piece.low, piece.high);
  VekMathBernstein parts[3];
  for (int i = 0; i < 3; ++i)
    if (!c[i]->IsATypeOf(VekMathKindPolynomial) || !c[i]->GetBernstein(interval, parts[i]) ||
        parts[i].degree > VekMathBernstein::kMaxDegree / 2)
      return FindSampledForms(piece);
  const VekMathVector directions[] = {piece.first, piece.second, frame_.GetThirdDirection()};
  for (int i = 0; i < 3; ++i) parts[i].AddConstant(-frame_.GetOrigin()[i]);
  for (int k = 0; k < 3; ++k) {
    VekMathBernstein& form = piece.forms[k];
    // Each form is the dot product of the curve, seen from the origin, with one direction of the
    // frame.
    form = parts[0];
    form.Scale(directions[k][0]);
    if (!form.Add(parts[1], directions[k][1]) || !form.Add(parts[2], directions[k][2])) return HUGE_VAL;
  }
  return 0;
}

double VekProfilePieces::FindSampledForms(Piece& piece) const {
  const double length = piece.high - piece.low;
  double t[kPlaces], rows[6 * kPlaces], values[3][kPlaces], slopes[3][kPlaces], size = 0;
  for (int i = 0; i < kPlaces; ++i) t[i] = piece.low + length * GetPlaces()[i];
  profile_.EvalArc(piece.arc, t, kPlaces, VekCrvEvalCommand::EvalUpToFirstDerivative, rows);
  const VekMathVector directions[] = {piece.first, piece.second, frame_.GetThirdDirection()};
  for (int i = 0; i < kPlaces; ++i) {
    const VekMathVector apart = VekMathPoint(rows + 6 * i) - frame_.GetOrigin(), slope(rows + 6 * i + 3);
    for (int k = 0; k < 3; ++k) {
      // Slopes are per local value, so the length of the piece goes to Interpolate along with
      // them.
      values[k][i] = apart * directions[k], slopes[k][i] = slope * directions[k];
      size = std::max(size, std::fabs(values[k][i]));
    }
  }
  double error = 0;
  for (int k = 0; k < 3; ++k) error = std::max(error, Interpolate(values[k], slopes[k], length, piece.forms[k]));
  // Scales the error so that 1 is just allowed: coordinates up to 100 may be off by 1e-7 plus the
  // noise. An infinite error stays infinite.
  return error / (kGoodFit * size + noise_);
}

// Turns the frame to where the piece is farthest from the axis: there its direction is well defined.
void VekProfilePieces::Turn(Piece& piece) const {
  // A place must be strictly farther to count, so a piece lying wholly on the axis keeps the angle
  // 0.
  double farthest = 0;
  for (int i = 0; i <= 4; ++i) {
    double x, y;
    if (piece.hasForms) {
      x = piece.forms[First].Eval(0.25 * i), y = piece.forms[Second].Eval(0.25 * i);
    } else {
      const VekMathVector apart =
          profile_.EvalPoint(profile_.CreateParam(piece.low + 0.25 * i * (piece.high - piece.low), piece.arc)) -
          frame_.GetOrigin();
      x = apart * piece.first, y = apart * piece.second;
    }
    if (x * x + y * y > farthest) farthest = x * x + y * y, piece.angle = std::atan2(y, x);
  }
  const double c = std::cos(piece.angle), s = std::sin(piece.angle);
  // Both old directions are needed for both new ones, hence the copies. A quarter turn makes the
  // old second direction the first, and the reversed old first one the second.
  const VekMathVector first = piece.first, second = piece.second;
  piece.first = c * first + s * second, piece.second = c * second - s * first;
  if (!piece.hasForms) return;
  // The first form is overwritten before the second needs its old value.
  const VekMathBernstein x = piece.forms[First];
  VekMathBernstein &along = piece.forms[First], &across = piece.forms[Second];
  along.Scale(c), along.Add(across, s);
  across.Scale(c), across.Add(x, -s);
}

// Fits the distance from the axis where it depends on both coordinates across it: smooth away from the axis, and up to
// it.
double VekProfilePieces::FindRadius(Piece& piece) const {
  const VekMathBernstein &x = piece.forms[First], &y = piece.forms[Second];
  double values[kPlaces], slopes[kSamples], size = 0;
  for (int i = 0; i < kPlaces; ++i) {
    double a, da, b, db;
    VekBernstein::EvalWithSlope(x.num, x.degree, GetPlaces()[i], a, da);
    VekBernstein::EvalWithSlope(y.num, y.degree, GetPlaces()[i], b, db);
    values[i] = std::hypot(a, b);
    size = std::max(size, values[i]);
    if (i >= kSamples) continue;
    const bool isAway = values[i] > tolerance_.MinLength();
    // Near the axis the distance has a corner, which no polynomial follows. Only the two ends may
    // lie there; elsewhere the piece has to be cut.
    if (!isAway && i > 0 && i < kSamples - 1) return HUGE_VAL;
    slopes[i] = isAway ? (a * da + b * db) / values[i] : std::hypot(da, db) * (i == 0 ? 1 : -1);
  }
  // The slopes belong to the forms' own range from 0 to 1, so the length is 1 here.
  const double error = Interpolate(values, slopes, 1, piece.forms[Radius]);
  // The distance was fitted to the two forms and not to the curve, so their errors come on top.
  piece.forms[Radius].error += x.error + y.error;
  double low, high;
  piece.forms[Radius].Hull(low, high);
  // The fitted polynomial may dip below zero near the axis, but a distance cannot.
  piece.ranges[Radius].Set(std::max(low, 0.), high);
  return error / (kGoodFit * size + noise_);
}
