#include "VekExtractDirSearch.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "MinimizeFunctionX.h"
#include "SolveFunctionX.h"
#include "VekCurve.h"
#include "VekFormulaBreaks.h"
#include "VekHoldsBetween.h"
#include "VekMathAttrDoubleValue.h"
#include "VekMathAttrString.h"
#include "VekMathAttributeNames.h"
#include "VekMathFunctionX.h"
#include "VekMathInterruption.h"
#include "VekMathInterval.h"
#include "VekMathSetOfPointsND.h"
#include "VekSearchAttributes.h"
#include "VekSmoothEdge.h"

void VekExtractDirSearch::Run(const VekCrvParam& start, const VekCrvParam& end, std::vector<VekCrvParam>& points,
                              std::vector<VekCrvLimits>& curves) {
  const double low = low_ = start.GetParam(), high = high_ = end.GetParam();
  std::vector<double> places{low};
  VekAddFormulaBreaks(&curve_, low, high, places);
  for (double& place : places) place = std::clamp(place, low, high);
  places.push_back(high);
  std::sort(places.begin(), places.end());

  std::optional<VekCrvLimits> pending;  // stretches that follow each other are one
  const auto finish = [&] {
    if (pending) curves.push_back(*pending);
    pending.reset();
  };
  VekMathSetOfPointsND roots(1, 10);
  std::optional<Stretch> first, before;  // without solutions all along them
  for (size_t k = 0; k + 1 < places.size(); ++k) {
    VekMathInterruption::Check();
    const double from = places[k], to = places[k + 1];
    if (to - from < settings_.minLength || (to == from && high > low)) continue;
    const VekCrvParam middle = curve_.CreateParam(0.5 * (from + to));
    const double shift = middle.GetParam() - middle.GetLocalParam();
    const int arc = middle.GetArc();
    const Stretch stretch{curve_.CreateParam(from - shift, arc), curve_.CreateParam(to - shift, arc), from == low,
                          to == high};
    if (to == from) {  // the limits are one place
      if (relation_.GetDeviation(stretch.low) <= settings_.deviation) points.push_back(stretch.low);
    } else if (Solve(stretch, roots)) {
      if (!std::isfinite(relation_.GetDeviation(middle))) continue;  // the curve stands still
      if (settings_.isMinimum) {
        if (!endsOnSolution_) points.push_back(stretch.low);
      } else if (pending) {
        pending->SetHigh(stretch.high);
      } else {
        if (endsOnSolution_) points.pop_back();  // the point where this stretch begins
        pending.emplace(stretch.low, stretch.high);
      }
      endsOnSolution_ = true;
      before.reset();
    } else {
      finish();
      Collect(stretch, roots, points);
      if (before) MendJoint(*before, stretch, points);
      before = stretch;
      if (stretch.isFirst) first = stretch;
    }
  }
  finish();
  if (first && before && before->isLast &&
      curve_.EvalPoint(start).DistanceTo(curve_.EvalPoint(end)) <= tolerance_.Resolution())
    MendJoint(*before, *first, points);
}

// Where arcs or patches of an imported shape join, rounding leaves slight kinks. A solution in the leap between both
// sides is lost, or each side has one. It is one, at the joint; where a curve closes, it stands at both ends, as it
// does on exact ones.
void VekExtractDirSearch::MendJoint(const Stretch& left, const Stretch& right, std::vector<VekCrvParam>& points) const {
  constexpr double kInside = 1e-9, kRounding = 1e-8, kBeside = 0.25;  // of the stretches; a sine; of the stretches
  const auto locate = [&](const Stretch& stretch, double share) {
    VekCrvParam at;
    at.SetParam(share, stretch.low, stretch.high);
    return at;
  };
  const auto a = relation_.LookAt(locate(left, 1 - kInside)), b = relation_.LookAt(locate(right, kInside));
  if (!a || !b) return;
  const double leap = (b->miss - a->miss).Norm();
  if (!(leap > kRounding && a->direction * b->direction > 0 && (a->direction ^ b->direction).Norm() <= VekCornerSine))
    return;
  const VekCrvParam before = locate(left, 1 - kBeside), behind = locate(right, kBeside);
  const auto from = relation_.LookAt(before), to = relation_.LookAt(behind);
  if (!from || !to) return;
  VekMathVector turn = to->miss - from->miss;  // as the curve does without the kink
  const double speed = turn.Norm() / curve_.EvalPoint(before).DistanceTo(curve_.EvalPoint(behind));
  if (!(speed > 0)) return;
  turn.Normalize();
  const double misses[] = {a->miss * turn, b->miss * turn};
  const bool isBetween = misses[0] * misses[1] <= 0,
             isNear = std::min(std::fabs(misses[0]), std::fabs(misses[1])) <= speed * tolerance_.Resolution();
  if (!(isBetween || isNear) || (a->miss - misses[0] * turn).Norm() > settings_.deviation) return;
  const double most = std::max({a->miss.Norm(), b->miss.Norm(), leap});
  const auto isOneWithJoint = [&](const VekCrvParam& point, const VekCrvParam& joint) {
    VekCrvParam between;
    between.SetParam(kVekShares[0], joint, point);
    return relation_.GetDeviation(between) <= most + kRounding;
  };
  const bool isSeam = left.high > right.low;
  for (const auto& [stretch, joint] : {std::pair(&left, left.high), std::pair(&right, right.low)}) {
    const auto begin = std::ranges::lower_bound(points, stretch->low),
               end = std::upper_bound(begin, points.end(), stretch->high);
    const auto kept =
        std::remove_if(begin, end, [&](const VekCrvParam& point) { return isOneWithJoint(point, joint); });
    points.erase(kept, end);
    if (isSeam || stretch == &right) points.insert(std::ranges::upper_bound(points, joint), joint);
  }
}

// Returns whether the relation holds all along the stretch; else gives the local values where it may hold.
bool VekExtractDirSearch::Solve(const Stretch& stretch, VekMathSetOfPointsND& roots) const {
  const int arc = stretch.low.GetArc();
  const VekMathInterval domain(stretch.low.GetLocalParam(), stretch.high.GetLocalParam());
  const std::unique_ptr<VekMathFunctionX> equation = relation_.CreateEquation(arc);
  VekSearchAttributes attributes(tolerance_, settings_.valuePower);
  if (settings_.isMinimum) {
    if (MinimizeFunctionX(*equation, domain, roots, &attributes.list, configuration_) != VekMathConstantFunction)
      return false;
    roots.Reset();
    return relation_.GetDeviation(stretch.low) <= settings_.deviation;
  }
  const auto isNullOver = [&](const VekMathInterval& part, VekMathSetOfPointsND& places) {
    return SolveFunctionX(*equation, part, places, &attributes.list, 1, configuration_) == VekMathNullFunction &&
           places.GetNumberOfPoints() == 0;
  };
  const auto isNull = [&](VekMathSetOfPointsND& places) { return isNullOver(domain, places); };
  if (isNull(roots)) return true;
  AddEnds(stretch, roots);
  // Where the curve enters a patch, rounding may leave the end of the stretch on the patch before.
  constexpr double kRounding = 1e-9;  // of the stretch
  const double slack = kRounding * domain.Length();
  VekMathSetOfPointsND inner(1, 10);
  if (relation_.GetDeviation(curve_.CreateParam(domain.Middle(), arc)) <= tolerance_.AngleEpsilon() &&
      isNullOver(VekMathInterval(domain.GetMin() + slack, domain.GetMax() - slack), inner))
    return true;
  constexpr int kSamples = 50;
  double margin = 0;
  for (int i = 0; i < kSamples; ++i) {
    const double at = std::lerp(domain.GetMin(), domain.GetMax(), i / double{kSamples});
    margin += relation_.GetValue(curve_.CreateParam(at, arc), settings_.deviation) / kSamples;
  }
  VekMathAttrDoubleValue zero(AttrFunctionXAbsoluteTolerance, margin);
  attributes.list.AddAttribute(zero);
  VekMathSetOfPointsND nearly(1, 10);
  const bool isNearly = isNull(nearly);
  if (isNearly && !IsOfBend(stretch)) return true;
  if (isNearly || nearly.GetNumberOfPoints() > roots.GetNumberOfPoints()) AddNearest(stretch, *equation, roots);
  return false;
}

// Whether a stretch keeps to the relation within its tolerance only as it is short: the curve turns on as fast, before
// or behind, until it is out of the tolerance.
bool VekExtractDirSearch::IsOfBend(const Stretch& stretch) const {
  constexpr double kEvenly = 0.3;  // of how fast it turns elsewhere
  const auto measureTurn = [&](const VekCrvParam& a, const VekCrvParam& b) {
    const double from = relation_.GetDeviation(a), to = relation_.GetDeviation(b);
    if (!(from + to > 0)) return 0.;
    VekCrvParam between;  // where the relation holds if both are on different sides of it
    between.SetParam(from / (from + to), a, b);
    return std::max(std::fabs(to - from), from + to - 2 * relation_.GetDeviation(between)) /
           curve_.EvalPoint(a).DistanceTo(curve_.EvalPoint(b));
  };
  const double turn = measureTurn(stretch.low, stretch.high),
               pace = (stretch.high - stretch.low) /
                      curve_.EvalPoint(stretch.low).DistanceTo(curve_.EvalPoint(stretch.high)),
               way = pace * settings_.deviation / turn;
  bool isOfBend = false;
  for (const auto& [end, beyond] :
       {std::pair(stretch.low, stretch.low.GetParam() - way), std::pair(stretch.high, stretch.high.GetParam() + way)}) {
    if (!(beyond >= low_ && beyond <= high_)) continue;
    const double next = measureTurn(end, curve_.CreateParam(beyond));
    if (!(turn >= kEvenly * next && next >= kEvenly * turn)) return false;
    isOfBend = true;
  }
  return isOfBend;
}

static void SetPlaces(std::vector<double> places, VekMathSetOfPointsND& roots) {
  std::sort(places.begin(), places.end());
  roots.Reset();
  for (const double place : places) roots.AddPoint(&place);
}

// Adds the ends on which the relation holds, though rounding has put the root outside.
void VekExtractDirSearch::AddEnds(const Stretch& stretch, VekMathSetOfPointsND& roots) const {
  const auto holdsAt = [&](double at) {
    return relation_.GetDeviation(curve_.CreateParam(at, stretch.low.GetArc())) <= tolerance_.AngleEpsilon();
  };
  std::vector<double> places;
  for (int i = 0; i < roots.GetNumberOfPoints(); ++i) places.push_back(roots[i][0]);
  for (const double end : {stretch.low.GetLocalParam(), stretch.high.GetLocalParam()}) {
    // Not half way: on a circle roots lie regularly.
    const auto isOneWithEnd = [&](double root) { return holdsAt(std::lerp(root, end, kVekShares[0])); };
    if (holdsAt(end) && std::none_of(places.begin(), places.end(), isOneWithEnd)) places.push_back(end);
  }
  SetPlaces(std::move(places), roots);
}

// Adds the places where the relation comes nearest to holding, and doesn't.
void VekExtractDirSearch::AddNearest(const Stretch& stretch, const VekMathFunctionX& equation,
                                     VekMathSetOfPointsND& roots) const {
  const int arc = stretch.low.GetArc();
  const VekMathInterval domain(stretch.low.GetLocalParam(), stretch.high.GetLocalParam());
  VekSearchAttributes attributes(tolerance_, settings_.valuePower);
  VekMathAttrString stationary(AttrFunctionXInteriorExtremum);
  attributes.list.AddAttribute(stationary);
  std::vector<double> places;
  for (int i = 0; i < roots.GetNumberOfPoints(); ++i) places.push_back(roots[i][0]);
  const std::vector<double> exact = places;
  VekMathSetOfPointsND found(1, 10);
  for (const bool isAbove : {true, false}) {
    if (isAbove)
      MinimizeFunctionX(equation, domain, found, &attributes.list, configuration_);
    else
      MaximizeFunctionX(equation, domain, found, &attributes.list, configuration_);
    for (int i = 0; i < found.GetNumberOfPoints(); ++i) {
      const double at = found[i][0], speed = curve_.EvalFirstDeriv(curve_.CreateParam(at, arc)).Norm();
      const bool isKnown = std::any_of(exact.begin(), exact.end(), [&](double root) {
        return std::fabs(root - at) * speed <= tolerance_.Resolution();
      });
      if (!isKnown && (equation.Eval(at) > 0) == isAbove) places.push_back(at);
    }
  }
  SetPlaces(std::move(places), roots);
}

// A point that coincides with an end of its stretch is moved there if the relation holds there, too, because a curve
// that hardly moves can turn a lot on the way. Two stretches that meet on a solution report it once.
void VekExtractDirSearch::Collect(const Stretch& stretch, const VekMathSetOfPointsND& roots,
                                  std::vector<VekCrvParam>& points) {
  bool startsOnSolution = endsOnSolution_;
  endsOnSolution_ = false;
  for (int i = 0; i < roots.GetNumberOfPoints(); ++i) {
    const VekCrvParam at = curve_.CreateParam(roots[i][0], stretch.low.GetArc());
    if (relation_.GetDeviation(at) > settings_.deviation) continue;
    const double speed = curve_.EvalFirstDeriv(at).Norm();
    const auto isOneWith = [&](const VekCrvParam& end) {
      return std::fabs(end - at) * speed <= tolerance_.Resolution() &&
             relation_.GetDeviation(end) <= settings_.deviation;
    };
    if (isOneWith(stretch.low)) {
      if (startsOnSolution || (!stretch.isFirst && IsBetterBeyond(stretch.low, -1))) continue;
      points.push_back(stretch.low);
      startsOnSolution = true;
    } else if (isOneWith(stretch.high)) {
      if (endsOnSolution_ || (!stretch.isLast && IsBetterBeyond(stretch.high, 1))) continue;
      points.push_back(stretch.high);
      endsOnSolution_ = true;
    } else {
      points.push_back(at);
    }
  }
}

// Whether the relation holds better a little further on, over the end of a stretch: then the solution lies there, and
// the end is only within its tolerance.
bool VekExtractDirSearch::IsBetterBeyond(const VekCrvParam& end, double way) const {
  const double deviation = relation_.GetDeviation(end);
  if (deviation <= tolerance_.AngleEpsilon()) return false;
  const double step = tolerance_.Resolution() / curve_.EvalFirstDeriv(end).Norm();
  return relation_.GetDeviation(curve_.CreateParam(end.GetParam() + way * step)) < deviation;
}
