/*
 * Treats a size given by a law as a function of the spine parameter, by composing the law with a
 * mapping from the spine. FindSpineParam inverts the mapping, and FindBreaks uses it to list where
 * a formula changes. The searches for corners, stops and varying stretches start from those
 * breaks. The tests for constancy look at the arcs of the law itself, and IsConstantOn also moves
 * spine parameters to the ends of their arcs.
 */
#include "VekSpineLaw.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "CreateCombination.h"
#include "SolveFunctionX.h"
#include "VekBisect.h"
#include "VekCurve.h"
#include "VekFactoryTools.h"
#include "VekHoldsBetween.h"
#include "VekLaw.h"
#include "VekMathFunctionX.h"
#include "VekMathInterval.h"
#include "VekMathPolynomX.h"
#include "VekReportIf.h"
#include "VekTolerance.h"

constexpr int kInFormula = 4;  // places that tell how a size varies in each formula of its law

VekSpineLaw::VekSpineLaw(const VekCurve* spine, VekLaw* value, VekLaw* mapping)
    : spine_(VekGivenOrNull(spine)), value_(VekGivenOrNull(value)), mapping_(VekGivenOrNull(mapping)) {
  // The composed function needs both laws. Without it FindCorners and FindVaryingStretches return
  // nothing, and FindStops must not be called.
  if (value_ && mapping_)
    function_.reset(VekMathFunctionX::CreateCompositionX(value_->GetFunctionX(), mapping_->GetFunctionX()));
}

VekSpineLaw::~VekSpineLaw() = default;

const VekTolerance& VekSpineLaw::GetTolerance() const {
  return spine_ ? spine_->GetToleranceObject() : VekGetDefaultTolerance();
}

VekMathDiagnostic VekSpineLaw::FindSpineParam(double w, double& t) const {
  if (VekReportIf(!mapping_)) return VekMathNullFunction;
  double low, high;
  mapping_->GetLimits(low, high);
  return FindSpineParam(w, VekMathInterval(low, high), t);
}

// On entry t is the place where Newton's iteration starts, on success the place found. The mapping
// must exist.
VekMathDiagnostic VekSpineLaw::FindSpineParam(double w, const VekMathInterval& range, double& t) const {
  const VekMathFunctionX* const mapping = mapping_->GetFunctionX();
  const double minus = -1;
  // This is w minus the mapping, which is zero at the place wanted: for a mapping 2t and w 3 it is
  // 3 - 2t, solved at 1.5.
  const std::unique_ptr<const VekMathFunctionX> rest(CreateCombination(1, &mapping, &minus, w));
  return SolveNewtonFunctionX(*rest, range, VekMathInterval(rest->Eval(range.GetMin()), rest->Eval(range.GetMax())), 0,
                              t, GetTolerance(), nullptr, nullptr);
}

// Both laws continue beyond their ends, so the whole spine counts.
VekMathInterval VekSpineLaw::GetRange() const {
  double low, high;
  mapping_->GetLimits(low, high);
  const VekCrvLimits along = spine_ ? spine_->GetLimits() : VekCrvLimits();
  // Mapping limits 0 to 10 and a spine from -1 to 8 give the range -1 to 10.
  if (!along.IsEmpty()) low = std::min(low, along.GetLowParam()), high = std::max(high, along.GetHighParam());
  return {low, high};
}

// Places at which the formula of either law changes.
std::vector<double> VekSpineLaw::FindBreaks(const VekMathInterval& range) const {
  std::vector<double> places, breaks;
  // Constraints of the value law are not spine parameters, so the mapping is inverted for each
  // inner one; one that cannot be solved is left out. Those of the mapping need no solving.
  for (int i = 1; i + 1 < value_->GetNumberOfConstraints(); ++i)
    if (double t = range.Middle(); FindSpineParam(value_->GetConstraintParam(i), range, t) == VekMathOK)
      places.push_back(t);
  for (int i = 1; i + 1 < mapping_->GetNumberOfConstraints(); ++i) places.push_back(mapping_->GetConstraintParam(i));
  std::sort(places.begin(), places.end());
  const double aside = GetTolerance().LengthFactor() * range.Length();
  // Places within aside of the last one kept, or of an end, are dropped: with aside 0.01, places
  // 2, 2.005 and 5 leave 2 and 5. Because the places are sorted, comparing with the last one is
  // enough.
  for (const double t : places)
    if (t > range.GetMin() + aside && t < range.GetMax() - aside && (breaks.empty() || t - breaks.back() > aside))
      breaks.push_back(t);
  return breaks;
}

std::vector<double> VekSpineLaw::FindCorners(double leastJump) const {
  constexpr double kBeside = 1e-4;  // of the shorter formula
  if (!function_) return {};
  const VekMathInterval range = GetRange();
  const double most = GetTolerance().LengthFactor() * range.Length();
  const std::vector<double> breaks = FindBreaks(range);
  std::vector<double> corners;
  for (size_t i = 0; i < breaks.size(); ++i) {
    const double t = breaks[i], before = t - (i > 0 ? breaks[i - 1] : range.GetMin()),
                 behind = (i + 1 < breaks.size() ? breaks[i + 1] : range.GetMax()) - t;
    // The step is a small part of the shorter neighbouring formula, raised to 10 Epsg if need be.
    // It is capped at the spacing that FindBreaks guarantees between breaks, so both places stay
    // within the formulas next to t.
    const double aside = std::min(most, std::max(kBeside * std::min(before, behind), 10 * GetTolerance().Epsg()));
    // What value and slope change by between both places is no jump: in a narrow dip that would be much.
    const auto evalSlope = [&](double way) {
      // Both lambdas extrapolate back to t by Taylor's formula. For the square of t at 0 and a
      // step of 0.1, the slope is 0.2 - 0.1 * 2 = 0 and the value 0.01 - 0.1 * 0.1 = 0. The other
      // side gives the same, so there is no corner.
      return function_->EvalFirstDeriv(t + way) - way * function_->EvalSecondDeriv(t + way);
    };
    const auto evalValue = [&](double way) {
      return function_->Eval(t + way) - way * (evalSlope(way) + 0.5 * way * function_->EvalSecondDeriv(t + way));
    };
    // A jump in value makes a corner even where the slopes agree.
    if (std::fabs(evalSlope(aside) - evalSlope(-aside)) > leastJump ||
        std::fabs(evalValue(aside) - evalValue(-aside)) > GetTolerance().Resolution())
      corners.push_back(t);
  }
  return corners;
}

std::vector<VekSpineLaw::Stop> VekSpineLaw::FindStops(const VekMathInterval& range) const {
  // Breaks are sought over the whole range and then cut down, so that their spacing test does not
  // depend on the range asked for.
  std::vector<double> ends = FindBreaks(GetRange());
  std::erase_if(ends, [&](double t) { return !(t > range.GetMin() && t < range.GetMax()); });
  std::vector<Stop> stops;
  for (const double t : ends) stops.push_back({t, false});
  ends.push_back(range.GetMax());
  // The value turns behind the last but one of the places at which it has changed.
  double from = range.GetMin(), places[2] = {from, from}, value = function_->Eval(from);
  int sense = 0;
  for (const double to : ends) {
    for (int k = 1; k <= kInFormula; ++k) {
      const double t = std::lerp(from, to, double(k) / kInFormula), next = function_->Eval(t);
      // The value compared against stays as it was, so a slow drift adds up until it exceeds Epsg.
      if (std::fabs(next - value) <= GetTolerance().Epsg()) continue;
      const int now = next > value ? 1 : -1;
      const auto goesOn = [&](double at) { return function_->EvalFirstDeriv(at) * sense >= 0; };
      // Samples at 0, 2, 4 and 6 of a parabola with its top at 3.5 rise up to 4 and fall at 6. The
      // top lies before 4, so the search has to start at 2, which is places[0]. It must run before
      // sense is replaced, for goesOn reads the old one. At the first change sense is 0, and no
      // turn is found.
      if (now == -sense) stops.push_back({VekBisect(places[0], t, goesOn).inside, true});
      places[0] = places[1], places[1] = t, value = next, sense = now;
    }
    from = to;
  }
  // The breaks were entered before the turns, so the two kinds have to be merged by place.
  std::sort(stops.begin(), stops.end(), [](const Stop& a, const Stop& b) { return a.place < b.place; });
  return stops;
}

std::vector<VekMathInterval> VekSpineLaw::FindVaryingStretches() const {
  if (!function_) return {};
  const auto isVarying = [this](double from, double to) {
    const auto isSame = [&, start = function_->Eval(from)](double share) {
      return std::fabs(function_->Eval(std::lerp(from, to, share)) - start) <= GetTolerance().Epsg();
    };
    // Equal ends are not enough: a size can rise and come back within one formula.
    return !isSame(1) || !VekHoldsBetween(isSame);
  };
  const VekMathInterval range = GetRange();
  std::vector<double> ends = FindBreaks(range);
  // With both ends added, two breaks bound three stretches. Neighbouring stretches that both vary
  // are returned apart.
  ends.insert(ends.begin(), range.GetMin()), ends.push_back(range.GetMax());
  std::vector<VekMathInterval> stretches;
  for (size_t i = 1; i < ends.size(); ++i)
    if (isVarying(ends[i - 1], ends[i])) stretches.emplace_back(ends[i - 1], ends[i]);
  return stretches;
}

std::vector<double> VekSpineLaw::SpreadOverFormulas(double from, double to, int steps) const {
  std::vector<double> places, ends = {from};
  // Needs at least one step, for the share divides by their number.
  for (int k = 0; k <= steps; ++k) places.push_back(std::lerp(from, to, double(k) / steps));
  for (const double t : FindBreaks(GetRange()))
    if (t > from && t < to) ends.push_back(t);
  ends.push_back(to);
  // From 0 to 8 with 2 steps and a break at 4, the even places 0, 4 and 8 merge with 0 to 3 and 4
  // to 7 into the whole numbers 0 to 8. The end of a formula is left to the start of the next, and
  // the last end to the even places.
  for (size_t i = 1; i < ends.size(); ++i)
    for (int k = 0; k < kInFormula; ++k) places.push_back(std::lerp(ends[i - 1], ends[i], double(k) / kInFormula));
  std::sort(places.begin(), places.end());
  places.erase(std::unique(places.begin(), places.end()), places.end());
  return places;
}

int VekSpineLaw::FindConstraint(double w) const {
  const int before = value_->GetConstraintIndex(w);
  double start, end;
  value_->GetLimits(start, end);
  // A w just below a constraint can be assigned to the one before it, so the next is tried as
  // well. At the last constraint the same index is tried twice.
  for (const int i : {before, std::min(before + 1, value_->GetNumberOfConstraints() - 1)}) {
    const double step = w - value_->GetConstraintParam(i);
    // On a closed law whole turns are taken off: with limits 0 and 10, w 10 lies on the constraint
    // at 0, since the remainder is 0.
    if (std::fabs(value_->IsPeriodic() ? std::remainder(step, end - start) : step) < GetTolerance().Epsg()) return i;
  }
  return -1;
}

bool VekSpineLaw::IsConstantOnArc(int arc, const PolynomialTest& isConstant) const {
  if (VekReportIf(!value_ || arc < 1 || arc >= value_->GetNumberOfConstraints())) return false;
  const VekMathFunctionX* const function = value_->GetArcFunctionX(arc);
  const auto test = [&](const VekMathFunctionGeneral* f) {
    // The kind is tested first, because the cast itself checks nothing.
    return f->IsATypeOf(VekMathKindPolynomial) && isConstant(static_cast<const VekMathPolynomX*>(f));
  };
  if (!function->IsATypeOf(VekMathKindComposite)) return test(function);
  // The call without a buffer gives the number of components, and the next one fills them in. A
  // composite is constant on the arc if all of them pass the test.
  std::vector<const VekMathFunctionGeneral*> parts(static_cast<size_t>(function->GetDirectComponents(0, nullptr)));
  function->GetDirectComponents(static_cast<int>(parts.size()), parts.data());
  return std::all_of(parts.begin(), parts.end(), test);
}

bool VekSpineLaw::IsConstantAt(double t, const PolynomialTest& isConstant) const {
  if (VekReportIf(!value_ || !mapping_)) return false;
  const double w = mapping_->Eval(t);
  const int constraint = FindConstraint(w);
  if (constraint < 0) return IsConstantOnArc(value_->GetArc(w), isConstant);
  // The ends of a closed law are one.
  const int arcs = value_->GetNumberOfConstraints() - 1, beyond = value_->IsPeriodic() ? arcs : 0;
  // Arc i runs from constraint i - 1 to i. With three arcs, constraints 0 and 3 of a closed law
  // both lie between arcs 3 and 1; in an open law the missing neighbour is 0 and is skipped. One
  // constant neighbour is enough.
  const int before = constraint > 0 ? constraint : beyond, after = constraint < arcs ? constraint + 1 : beyond ? 1 : 0;
  return (before > 0 && IsConstantOnArc(before, isConstant)) || (after > 0 && IsConstantOnArc(after, isConstant));
}

bool VekSpineLaw::IsConstantOn(double& t0, double& t1, const PolynomialTest& isConstant) const {
  if (!IsConstantAt(t0, isConstant) || !IsConstantAt(t1, isConstant)) return false;
  const double w0 = mapping_->Eval(t0), w1 = mapping_->Eval(t1);
  // The two places move apart: for w0 3 and w1 7, t0 goes to the lower end of its arc and t1 to
  // the upper end of its own. If the second step fails, t0 may have moved already.
  return MoveToArcEnd(t0, w0, w0 > w1) && MoveToArcEnd(t1, w1, w0 <= w1);
}

// A place at an end of its arc stays where it is; so does one whose arc ends beyond the spine.
bool VekSpineLaw::MoveToArcEnd(double& t, double w, bool upwards) const {
  double start, end;
  mapping_->GetLimits(start, end);
  if (t <= start || t >= end || FindConstraint(w) >= 0) return true;
  const VekMathInterval arc = FindArc(w);
  const double wanted = upwards ? arc.GetMax() : arc.GetMin();
  // The braces matter: from a list std::minmax returns values, while from two arguments it would
  // return references to temporaries.
  const auto [least, most] = std::minmax({mapping_->Eval(start), mapping_->Eval(end)});
  if (!(arc.GetMin() < w && w < arc.GetMax()) || wanted <= least || wanted >= most) return true;
  // The present t serves as the start of the solver, and the failure of the solver becomes that of
  // IsConstantOn.
  return FindSpineParam(wanted, t) == VekMathOK;
}

VekMathInterval VekSpineLaw::FindArc(double w) const {
  const int arc = value_->GetArc(w);
  const double low = value_->GetConstraintParam(arc - 1), high = value_->GetConstraintParam(arc);
  if (!value_->IsPeriodic() || (w >= low && w <= high)) return {low, high};
  double first, last;
  value_->GetLimits(first, last);
  // For a law from 0 to 10 and its arc from 8 to 10, w 19 gives ceil(9 / 10) = 1 turn and the arc
  // 18 to 20. For w -1 the result is -1 turn and the arc -2 to 0.
  const double turn = last - first, turns = w > high ? std::ceil((w - high) / turn) : -std::ceil((low - w) / turn);
  return {low + turns * turn, high + turns * turn};
}
