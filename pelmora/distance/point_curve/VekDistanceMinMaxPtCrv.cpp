/*
 * Finds the nearest or farthest places of a curve or multi form from a point, either the global
 * one or all local ones. RunOperator runs the base class search once for minima and once for
 * maxima as the mode asks, and the methods here steer that search; for GlobalMinimum they mostly
 * hand back to the base class. Local optima gather in inner_ while the pieces pass in the order of
 * the curve, with waiting_ carrying a place at a joint from one piece to the next. AddLocal then
 * weighs them against the ends, and the getters read solutions_ after the run.
 */
#include "pelmora/distance/VekDistanceMinMaxPtCrv.h"

#include <algorithm>
#include <cmath>

#include "MinimizeFunctionX.h"
#include "VekCurve.h"
#include "VekEquallyNear.h"
#include "VekKnotVector.h"
#include "VekMathBox.h"
#include "VekMathCircle.h"
#include "VekMathInterval.h"
#include "VekMathNurbsMultiForm.h"
#include "VekMathSetOfPointsND.h"
#include "VekReportIf.h"
#include "VekTolerance.h"
#include "pelmora/distance/VekEquationDistancePtCrv.h"

using Base = VekDistanceMinPtCrvCx2;

VekDistanceMinMaxPtCrv::VekDistanceMinMaxPtCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                               const VekMathPoint& point, const VekCurve* curve,
                                               const VekCrvLimits& limits, unsigned mode)
    : Base(factory, configuration, point, curve, limits), mode_(mode) {
  isNarrowing_ = mode == GlobalMinimum;
}

VekDistanceMinMaxPtCrv::VekDistanceMinMaxPtCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                               const VekMathPoint& point, const VekMathNurbsMultiForm* multiForm,
                                               unsigned mode)
    : Base(factory, configuration, point, multiForm), mode_(mode) {
  isNarrowing_ = mode == GlobalMinimum;
}

// By more than rounding, which must not choose between places that are equally far.
static bool IsFarther(double distance, double than, const VekTolerance& model) {
  // For two places within rounding this is false both ways round, so the order of the arguments at
  // the call settles which one a tie yields.
  return distance > than + VekGetRoundingOfDistances(model);
}

// --- The run

int VekDistanceMinMaxPtCrv::RunOperator() {
  solutions_.clear();
  isSolution_ = false;
  if (VekReportIf(mode_ > LocalExtrema)) return 1;
  // LocalExtrema passes both tests, so its minima stand before its maxima in solutions_.
  if (mode_ == GlobalMinimum || mode_ == LocalMinima || mode_ == LocalExtrema) Search(true);
  if (mode_ == GlobalMaximum || mode_ == LocalMaxima || mode_ == LocalExtrema) Search(false);
  // The bound is tested with squares, while solutions hold plain distances.
  std::erase_if(solutions_, [&](const Solution& one) { return IsBeyondBound(one.distance * one.distance); });
  isSolution_ = !solutions_.empty();
  // Finding nothing is a valid answer for LocalMinima and LocalMaxima and returns 0; in the other
  // modes it returns 1.
  return isSolution_ || mode_ == LocalMinima || mode_ == LocalMaxima ? 0 : 1;
}

void VekDistanceMinMaxPtCrv::Search(bool isMinimum) {
  // State left from the search for minima must not reach the one for maxima, so all of it is reset
  // before the base class runs.
  isMinimum_ = isMinimum, isClosedForm_ = false;
  isFirstPiece_ = true, isWaiting_ = false;
  inner_.clear();
  // A square is never negative, so -1 marks that nothing was found. The test after the run relies
  // on this and not on the returned code.
  squareDistance_ = -1;
  Base::RunOperator();
  if (squareDistance_ < 0 || hasNoRange_) return;
  // A closed form has already set param_ and squareDistance_ and has filled no inner_, so it takes
  // the way below even in the local modes.
  if (!IsGlobal() && !isClosedForm_) return AddLocal();

  Solution best = At(param_, squareDistance_);
  if (multiForm_) best.value = multiFormParam_;
  best.nature = isMinimum ? IsGlobalMinimum : IsGlobalMaximum;
  const double same = GetModelTolerance().Epsg();
  // On a closed curve one place has two parameters. A full circle from 0 to 6.28 with its best
  // place at 0 gives two solutions, one for each end. A range no longer than the tolerance is left
  // out, as it would list one parameter twice.
  const bool isAtEnd = std::fabs(param_ - low_) <= same || std::fabs(param_ - high_) <= same;
  if (!IsGlobal() && isAtEnd && high_ - low_ > same &&
      curve_->EvalPoint(low_).DistanceTo(curve_->EvalPoint(high_)) < GetModelTolerance().Resolution()) {
    for (const VekCrvParam& end : {low_, high_}) {
      solutions_.push_back(At(end, squareDistance_));
      solutions_.back().nature = best.nature;
    }
  } else {
    solutions_.push_back(best);
  }
}

VekDistanceMinMaxPtCrv::Solution VekDistanceMinMaxPtCrv::At(const VekCrvParam& param, double squareDistance) const {
  // Takes the square and stores its root. The nature is left for the caller to set.
  return {std::sqrt(squareDistance), param, param.GetParam(), 0, {}};
}

void VekDistanceMinMaxPtCrv::TakeBest(const Solution& best) {
  // Undoes the root taken by At, because the search compares squares.
  squareDistance_ = best.distance * best.distance;
  param_ = best.param;
  if (multiForm_) multiFormParam_ = best.value;
}

// --- Closed forms

int VekDistanceMinMaxPtCrv::RunLine(const VekMathLine* line, const VekMathPoint& atLow, const VekMathPoint& atHigh) {
  isClosedForm_ = true;
  // The nearest place may lie inside the line, so the base class looks for it. The distance to a
  // line has no maximum inside, so below the ends suffice: squares of 9 and 25 give high_ and 25.
  // A tie also gives high_.
  if (isMinimum_) return Base::RunLine(line, atLow, atHigh);
  const double toLow = point_.SquareDistanceTo(atLow), toHigh = point_.SquareDistanceTo(atHigh);
  param_ = IsFarther(std::sqrt(toLow), std::sqrt(toHigh), GetModelTolerance()) ? low_ : high_;
  squareDistance_ = std::max(toLow, toHigh);
  return 0;
}

int VekDistanceMinMaxPtCrv::RunCircle(const VekMathCircle* circle, const VekMathPoint& atLow,
                                      const VekMathPoint& atHigh) {
  isClosedForm_ = true;
  double t;
  // Minima, a missing circle and a point that does not project are left to the base class.
  if (isMinimum_ || !circle || !circle->Project(point_, t)) return Base::RunCircle(circle, atLow, atHigh);
  // Opposite the nearest point. An arc without it has its greatest distance at an end, as a line has.
  const double period = circle->GetPeriod();
  t += 0.5 * period;
  // Moves t by whole periods to its first value not below low_. With period 6.28, nearest place 1
  // and low_ 5, t goes from 4.14 to 10.42: an arc that ends at 11 holds it, one that ends at 8
  // does not.
  t += period * std::ceil((low_.GetParam() - t) / period);
  // A null line is enough, because isMinimum_ is false here and RunLine then compares only the two
  // ends.
  if (t > high_.GetParam()) return RunLine(nullptr, atLow, atHigh);
  param_ = curve_->CreateParam(t);
  squareDistance_ = point_.SquareDistanceTo(circle->EvalPoint(t));
  return 0;
}

// --- The search along the curve

int VekDistanceMinMaxPtCrv::RunWithInit(const VekMathPoint& atLow, const VekMathPoint& atHigh) {
  return mode_ == GlobalMinimum ? Base::RunWithInit(atLow, atHigh) : E_FAIL;
}

// Keeps both ends for AddLocal and starts with the farther one, which is the bound that
// IsArcCandidate uses for GlobalMaximum. In a local search the start only shows that there was a
// range; AddLocal replaces it. At a tie a curve keeps its low end, a multi form its high end if
// the distances are exactly equal.
void VekDistanceMinMaxPtCrv::SetEnds(const Solution& low, const Solution& high) {
  ends_[0] = low, ends_[1] = high;
  const bool isHigh = IsFarther(high.distance, low.distance, GetModelTolerance());
  TakeBest(isHigh || (multiForm_ && high.distance == low.distance) ? high : low);
}

int VekDistanceMinMaxPtCrv::InitBestFromEnds(const VekMathPoint& atLow, const VekMathPoint& atHigh,
                                             VekMathAttrDoubleValue& limit, VekMathAttrList& attributes) {
  if (mode_ == GlobalMinimum) return Base::InitBestFromEnds(atLow, atHigh, limit, attributes);
  SetEnds(At(low_, point_.SquareDistanceTo(atLow)), At(high_, point_.SquareDistanceTo(atHigh)));
  return 0;
}

VekMathPoint VekDistanceMinMaxPtCrv::GetPlace(const Solution& solution) const {
  if (curve_) return curve_->EvalPoint(solution.param);
  VekMathPoint point;
  if (!multiForm_) return point;
  int arc;
  double local;
  // A multi form is evaluated by arc and local parameter, so the global value is split into these
  // first.
  multiForm_->GetKnotVector()->SearchArcFromParameter(solution.value, arc, local);
  multiForm_->Eval(local, arc, VekCrvEvalCommand::EvalPoint, &point);
  return point;
}

int VekDistanceMinMaxPtCrv::InitMultiFormBound(VekMathAttrDoubleValue& limit, VekMathAttrList& attributes) {
  if (mode_ == GlobalMinimum) return Base::InitMultiFormBound(limit, attributes);
  // Written as a negation so that a NaN knot is refused as well as an empty range.
  if (!multiForm_ || !(startKnot_ < endKnot_)) return E_FAIL;
  Solution ends[2];
  ends[0].value = startKnot_, ends[1].value = endKnot_;
  for (Solution& end : ends) end.distance = point_.DistanceTo(GetPlace(end));
  SetEnds(ends[0], ends[1]);
  return 0;
}

int VekDistanceMinMaxPtCrv::ChooseExtremumKind(VekMathAttrString& absolute, VekMathAttrString& interior,
                                               VekMathAttrList& attributes) {
  // Local optima are searched with those at the ends of a piece: a corner of the curve has no other.
  return IsGlobal() ? Base::ChooseExtremumKind(absolute, interior, attributes) : 0;
}

int VekDistanceMinMaxPtCrv::IsArcCandidate(int arc, bool& isCandidate) {
  if (mode_ == GlobalMinimum) return Base::IsArcCandidate(arc, isCandidate);
  // In the local modes each arc stays a candidate: one that is far from the global best may still
  // hold a local optimum, and SearchPiece needs the neighbours on both sides of a joint.
  isCandidate = true;
  if (mode_ != GlobalMaximum) return 0;
  if (!curve_) return E_FAIL;
  VekMathBox box;
  curve_->GetArcBox(arc, box);
  if (box.IsEmpty()) return 0;
  // The farthest place of the box bounds the arc from above. With a best square of 25, an arc
  // whose box reaches only 16 is skipped; equality keeps it. An empty box gives no bound, so its
  // arc has been kept above.
  isCandidate = box.SquareDistanceToFarthest(point_) >= squareDistance_;
  return 0;
}

int VekDistanceMinMaxPtCrv::MinimizeOnArcs(int lowArc, int highArc, int arc, VekMathSetOfPointsND& points,
                                           const VekMathAttrList* attributes) {
  if (mode_ == GlobalMinimum) return Base::MinimizeOnArcs(lowArc, highArc, arc, points, attributes);
  if (!curve_) return E_FAIL;
  double low, high;
  if (!GetArcInterval(arc, lowArc, highArc, low, high)) return 0;
  const VekMathFunctionX *x, *y, *z;
  curve_->GetArcEquation(arc, x, y, z);
  const VekEquationDistancePtCrv distance(configuration_.Get(), point_, x, y, z, GetModelTolerance());
  for (const double end : GetPieceEnds(arc, low, high)) {
    SearchPiece(distance, VekMathInterval(low, end), points, attributes,
                [&](double t) { return At(curve_->CreateParam(t, arc), distance.Eval(t)); });
    // The next piece starts where this one ended, so that an optimum at the joint is seen from
    // both sides.
    low = end;
  }
  return 0;
}

int VekDistanceMinMaxPtCrv::MinimizeOnMultiFormArc(int arc, const VekMathFunctionX* distance,
                                                   const VekMathInterval& interval, VekMathSetOfPointsND& points,
                                                   const VekMathAttrList* attributes) {
  if (mode_ == GlobalMinimum) return Base::MinimizeOnMultiFormArc(arc, distance, interval, points, attributes);
  if (!distance || !multiForm_) return E_INVALIDARG;
  SearchPiece(*distance, interval, points, attributes, [&](double t) {
    Solution place;
    // The function gives squares. Only the value is set, turned from the arc's parameter into the
    // global one; param has no meaning without a curve.
    place.distance = std::sqrt(distance->Eval(t));
    place.value = multiForm_->GetKnotVector()->GetGlobalParam(t, arc);
    return place;
  });
  return 0;
}

// Pieces come in the order of the curve. Where two meet, an optimum must be one for both.
void VekDistanceMinMaxPtCrv::SearchPiece(const VekMathFunctionX& squareDistance, const VekMathInterval& piece,
                                         VekMathSetOfPointsND& points, const VekMathAttrList* attributes,
                                         const Place& place) {
  const double low = piece.GetMin(), high = piece.GetMax(), same = GetModelTolerance().Epsg();
  // A piece this short is passed over and leaves the waiting place untouched for the next one.
  if (high - low <= same) return;
  const VekMathDiagnostic diagnostic =
      isMinimum_ ? MinimizeFunctionX(squareDistance, piece, points, attributes, configuration_.Get())
                 : MaximizeFunctionX(squareDistance, piece, points, attributes, configuration_.Get());
  if (IsGlobal()) {
    // Looks only for greater distances, because GlobalMinimum never comes here: both callers hand
    // it to the base class.
    for (int i = 0; i < points.GetNumberOfPoints(); ++i)
      if (IsFarther(std::sqrt(squareDistance.Eval(points[i][0])), std::sqrt(squareDistance_), GetModelTolerance()))
        TakeBest(place(points[i][0]));
    return;
  }
  const bool isFlat = diagnostic == VekMathConstantFunction;
  const auto isSquare = [&](double t) {
    // First over second derivative is Newton's step to the stationary place. The test holds if
    // that step is within the tolerance, without a division that could fail for a zero second
    // derivative.
    return std::fabs(squareDistance.EvalFirstDeriv(t)) <= same * std::fabs(squareDistance.EvalSecondDeriv(t));
  };
  if (isFirstPiece_) {
    isFirstPiece_ = false;
    // No piece before the first can confirm its low end. It waits only if the distance is
    // stationary there or constant; otherwise it counts just as an end of the limits.
    isWaiting_ = isFlat || isSquare(low);
    waiting_ = place(low);
  }
  if (isFlat) {  // one place for the whole stretch: where it began
    // What was waiting stays so, and the next piece decides. If none follows, the place counts, as
    // the distance does not change up to the end.
    isSure_ = true;
    return;
  }
  // Where a smooth curve is farthest at the end of a piece, rounding may let the distance fall again before it.
  const auto isOpposite = [&](double t) {
    return isSquare(t) && (isMinimum_ ? 1 : -1) * squareDistance.EvalSecondDeriv(t) < 0;
  };
  // At a corner at 1, a minimum at the high end of 0 to 1 is only noted. If the piece from 1 to 2
  // has one at its low end too, the waiting place is added, once. If the distance goes on falling,
  // it is dropped.
  bool isAtHigh = false;
  for (int i = 0; i < points.GetNumberOfPoints(); ++i) {
    const double t = points[i][0];
    if (high - t <= same)
      isAtHigh = !isOpposite(high);
    else if (t - low > same)
      inner_.push_back(place(t));
    else if (isWaiting_ && !isOpposite(low))
      inner_.push_back(waiting_);
  }
  // Only now, because the loop still needs the place left by the piece before. isSure_ tells
  // AddLocal whether this end would be an optimum without a further piece.
  isWaiting_ = isAtHigh, isSure_ = isSquare(high);
  waiting_ = place(high);
}

// The same for a piece whose only optimum is at an end of it.
void VekDistanceMinMaxPtCrv::PassArcs(const VekCrvParam& low, const VekCrvParam& high, int sense) {
  if (high - low <= GetModelTolerance().Epsg()) return;
  // A positive sense means that the distance grows from low to high: the maximum is then at high
  // and the minimum at low. Any other sense is taken as falling.
  const bool isAtHigh = (sense > 0) != isMinimum_;
  const VekCrvParam& best = isAtHigh ? high : low;
  if (IsGlobal()) {
    const double squareDistance = point_.SquareDistanceTo(curve_->EvalPoint(best));
    if (IsFarther(std::sqrt(squareDistance), std::sqrt(squareDistance_), GetModelTolerance()))
      TakeBest(At(best, squareDistance));
    return;
  }
  // An optimum at low must also have been one for the piece before, as in SearchPiece. One at high
  // waits, but is not sure: if the curve stops there, it is merely an end.
  if (!isAtHigh && isWaiting_) inner_.push_back(waiting_);
  isFirstPiece_ = isSure_ = false;
  isWaiting_ = isAtHigh;
  if (isAtHigh) waiting_ = At(high, point_.SquareDistanceTo(curve_->EvalPoint(high)));
}

// The ends of the limits count when no place between them is better.
void VekDistanceMinMaxPtCrv::AddLocal() {
  // No piece follows to confirm the last waiting place, so it must be stationary or end a constant
  // stretch.
  if (isWaiting_ && isSure_) inner_.push_back(waiting_);
  const auto isBetter = [&](const Solution& a, const Solution& b) {
    return isMinimum_ ? IsFarther(b.distance, a.distance, GetModelTolerance())
                      : IsFarther(a.distance, b.distance, GetModelTolerance());
  };
  for (Solution& one : inner_) one.nature = isMinimum_ ? IsLocalMinimum : IsLocalMaximum;
  const int global = isMinimum_ ? IsGlobalMinimum : IsGlobalMaximum;
  const auto best = std::min_element(inner_.begin(), inner_.end(), isBetter);
  const Solution bestEnd = isBetter(ends_[1], ends_[0]) ? ends_[1] : ends_[0];
  // A place inside must beat the better end by more than rounding to be the global one; at a tie
  // the end wins.
  if (best != inner_.end() && isBetter(*best, bestEnd)) {
    best->nature = global;
    TakeBest(*best);
    // Puts the global minimum first and keeps the order of the rest: a, b, C, d becomes C, a, b,
    // d. It comes last because best points to another element afterwards. Maxima stay in the order
    // of the curve.
    if (isMinimum_) std::rotate(inner_.begin(), best, best + 1);
  } else {
    TakeBest(bestEnd);
    for (Solution& end : ends_) {
      // Both ends are listed if they are equally good, as on a closed curve. An inner place with
      // the same parameter is removed first, or it would appear twice. Since each minimum goes to
      // the front, two tied ends come out high before low.
      if (std::fabs(end.distance - bestEnd.distance) >= GetModelTolerance().Resolution()) continue;
      std::erase_if(
          inner_, [&](const Solution& one) { return std::fabs(one.value - end.value) <= GetModelTolerance().Epsg(); });
      end.nature = global;
      inner_.insert(isMinimum_ ? inner_.begin() : inner_.end(), end);
    }
  }
  solutions_.insert(solutions_.end(), inner_.begin(), inner_.end());
}

// --- Results

void VekDistanceMinMaxPtCrv::GetDistances(VekRawColldouble& distances) const {
  // The getters walk solutions_ in the same order, so equal positions in their results belong to
  // the same place.
  distances.RemoveAll();
  for (const Solution& one : solutions_) distances.Append(one.distance);
}

void VekDistanceMinMaxPtCrv::GetExtremumTypes(VekRawCollint& types) const {
  types.RemoveAll();
  for (const Solution& one : solutions_) types.Append(one.nature);
}

void VekDistanceMinMaxPtCrv::GetParamValues(VekRawColldouble& parameters) const {
  parameters.RemoveAll();
  for (const Solution& one : solutions_) parameters.Append(one.value);
}

void VekDistanceMinMaxPtCrv::GetParams(VekListPtrVekCrvParam& params) const {
  // The list holds owning pointers and counts from 1. Old entries are deleted before it is
  // refilled, so they must come from new, and the caller has to delete the new ones. For a multi
  // form it stays empty; GetParamValues gives the parameters then.
  for (int i = 1; i <= params.Size(); ++i) delete params[i];
  params.RemoveAll();
  if (!curve_) return;
  for (const Solution& one : solutions_) params.Append(new VekCrvParam(one.param));
}
