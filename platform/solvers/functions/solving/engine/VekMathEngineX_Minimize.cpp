/*
 * Finds where a function of one variable is smallest or largest on an interval, and the range of
 * values it takes there. Both public paths build an engine, then run FindForm, Decompose,
 * SettleNodes and ReadExtrema in that order, because reading needs the settled nodes. The node
 * values act as slopes, so a change from negative to positive marks a minimum and the reverse a
 * maximum. Minimize then filters these points through the attributes, while Image evaluates the
 * function at them.
 */
#include <algorithm>
#include <cmath>
#include <limits>

#include "VekMathAttrList.h"
#include "VekMathAttrScaleOption.h"
#include "VekMathAttrTolObject.h"
#include "VekMathEngineX.h"
#include "VekMathFunctionX.h"
#include "VekMathInterval.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathSolverTrace.h"
#include "VekMathUnits.h"
#include "VekTolerance.h"
#include "VekTrace.h"

VekMathDiagnostic VekEngineX::Minimize(const VekMathFunctionX& f, const VekMathInterval& domain,
                                       VekMathSetOfPointsND& minima, const VekMathAttrList* attributes, double sign) {
  minima.Reset();
  double low, high;
  if (minima.GetDimension() != 1 || !GetDomain(domain, low, high)) return VekMathInvalidDomain;
  const bool has = attributes && attributes->GetSize() > 0;
  // Without a limit this NaN makes the comparison in respects false, so every value passes. With
  // sign -1 the limit is a lower bound: a limit of 5 becomes -5, so a value of 6 gives -6 and
  // passes, while 4 gives -4 and is refused.
  const double none = std::numeric_limits<double>::quiet_NaN();
  const double limit = sign * (has ? attributes->GetDouble("LimitValue", none) : none);
  const auto respects = [limit](double value) { return !(value > limit + 0x1p-50 * std::fabs(limit)); };

  VekEngineX engine(f, low, high, attributes, true);
  if (high - low <= engine.accuracy_.Root()) {
    const double value = sign * f.Eval(low);
    if (!VekMathUnits::IsDefined(value, engine.accuracy_.ValueUnit())) return VekMathNoConvergence;
    if (respects(value)) minima.AddPoint(&low);
    return VekMathConstantFunction;
  }
  engine.FindForm();
  if (engine.hasForm_) {
    double least, most;
    engine.form_.Hull(least, most);
    const double spread = engine.accuracy_.Spread(std::max(std::fabs(least), std::fabs(most)));
    // If even the form's lowest possible value breaks the limit, no search is needed: hull 3 to 7
    // with limit 2 ends here with no points. A hull as narrow as the spread goes on, so that a
    // constant function is still reported as constant.
    if (!respects(sign > 0.0 ? least : -most) && most - least > spread) return VekMathOK;
  }
  engine.Decompose();
  // Written as a negation so that NaN bounds fail too.
  if (!(engine.most_ >= engine.least_)) return VekMathNoConvergence;
  engine.SettleNodes();
  VekMathSmallArray<Extremum, 32> extrema;
  engine.ReadExtrema(extrema, sign > 0.0 ? 1 : -1);
  if (engine.IsConstant(extrema)) {
    if (respects(sign * f.Eval(low))) minima.AddPoint(&low);
    return VekMathConstantFunction;
  }

  const bool interior = has && attributes->IsOn("InteriorExtremum"), best = has && attributes->IsOn("AbsoluteExtremum");
  const double noise = Accuracy::Noise(engine.size_);
  double bestValue = HUGE_VAL;
  for (const Extremum& extremum : extrema) {
    if (extremum.isMinimum != (sign > 0.0)) continue;
    // Exact comparison works because ReadExtrema snaps points near an end onto it.
    const bool isEnd = extremum.x == low || extremum.x == high;
    if (interior && !(isEnd ? engine.IsStationaryEnd(extremum.x) : extremum.isSmooth)) continue;
    if (best || limit == limit) {
      const double value = sign * f.Eval(extremum.x);
      // A later point must win by more than the noise, so among equal minima the first stays. An
      // undefined value fails this test as well.
      if (!respects(value) || (best && !(value < bestValue - noise))) continue;
      bestValue = value;
    }
    if (best) minima.Reset();
    minima.AddPoint(&extremum.x);
  }
  // The points found so far stay in minima even when the search was cut short.
  if (engine.isComplete_) return VekMathOK;
  VekMathSolverTrace().Write("The search for the extrema of a function ended before its time: some may be missing\n");
  return VekMathMaxIteration;
}

// Wanted is 1 for minima and -1 for maxima, and only that kind is always polished; 0 polishes
// both.
void VekEngineX::ReadExtrema(VekMathSmallArray<Extremum, 32>& extrema, int wanted) const {
  const int n = nodes_.Size();
  bool isBroken = false;  // since the last extremum the function was undefined somewhere
  const auto add = [&](double x, bool isMinimum, bool isSmooth) {
    const double accuracy = accuracy_.Root();
    x = x <= low_ + accuracy ? low_ : x >= high_ - accuracy ? high_ : x;
    if (extrema.Size() > 0) {
      Extremum& last = extrema[extrema.Size() - 1];
      // Of two minima in a row with values 3 and 2, the second replaces the first. Across an
      // undefined gap both may stand.
      if (last.isMinimum == isMinimum && !isBroken) {  // minima and maxima take turns: one of the two is a mistake
        if ((f_.Eval(x) < f_.Eval(last.x)) == isMinimum) last = {x, isMinimum, isSmooth};
        return;
      }
      if (last.x >= x) {  // one that stands right beside an end is the end, not the slope of nothing before it
        if (x == low_) last = {x, isMinimum, isSmooth};
        return;
      }
    }
    extrema.Add({x, isMinimum, isSmooth});
    isBroken = false;
  };
  const auto polish = [&](int i, int j, double guess) {
    if (HasTarget()) return PolishRoot(i, j, guess);
    const Node &a = nodes_[i], &b = nodes_[j];
    if (guess != guess) guess = 0.5 * (a.x + b.x);
    if (!a.isRough && a.error <= 1e-12 * targetSize_) return guess;  // the form is the function itself
    // A rough node's slope is that of the chord to the next one: the kink lies up to two chords away, on either side
    // of a common end.
    const bool isCommon = b.x - a.x <= accuracy_.Root();
    const double from = isCommon && i > 0 ? nodes_[i - 1].x : a.x, to = a.isRough && j + 1 < n ? nodes_[j + 1].x : b.x;
    // The last argument is 1 for a minimum, where the slope is negative first, and -1 for a
    // maximum.
    return PolishByValues(from, guess, to, a.value < 0.0 ? 1.0 : -1.0);
  };
  int before = 0;  // the last sign met
  for (int i = 0; i < n; ++i) {
    int sign = Sign(i);
    if (sign == 2) {
      // Clearing the sign keeps a change across the gap from counting as an extremum.
      before = 0, isBroken = true;
      continue;
    }
    if (sign == 0) {  // a stationary point, or a flat stretch
      int last = i;
      while (last + 1 < n && Sign(last + 1) == 0) ++last;
      const int after = last + 1 < n ? Sign(last + 1) : 0;
      double x = i == last ? nodes_[i].x : 0.5 * (nodes_[i].x + nodes_[last].x);
      if (before * after == -1 && i == last)
        if (const double polished = polish(i - 1, i + 1, x); polished == polished) x = polished;
      // Equal signs on both sides mean an inflection: x cubed gives 1, 0, 1 around zero and adds
      // nothing. At an end one neighbouring sign decides.
      if (before * after == -1 || (i == 0 && std::abs(after) == 1) || (last + 1 == n && std::abs(before) == 1))
        add(x, after == 1 || before == -1, true);
      i = last;
      continue;
    }
    // An end is an extremum by the slope beside it: rising from low makes low a minimum.
    if (i == 0) add(low_, sign == 1, false);
    if (i + 1 < n && sign * Sign(i + 1) == -1) {
      // The others only have to stand between.
      const bool isWanted = wanted != sign || nodes_[i].isRough || nodes_[i].guess != nodes_[i].guess;
      const double x = isWanted ? polish(i, i + 1, nodes_[i].guess) : nodes_[i].guess;
      const bool isSmooth = !nodes_[i].isRough || (HasTarget() && x == x && IsCrossing(x, i));
      if (x == x && (isSmooth || VekMathUnits::IsDefined(f_.Eval(x), accuracy_.ValueUnit())))
        add(x, sign == -1, isSmooth);
      else
        isBroken = true;
    }
    if (i + 1 == n) add(high_, sign == -1, false);
    before = sign;
  }
}

bool VekEngineX::IsStationaryEnd(double x) const {
  // The step points into the domain from either end.
  const double step = 1e-4 * (high_ - low_) * (x == low_ ? 1.0 : -1.0);
  double slope, second, other, unused;
  if (HasTarget()) {
    EvalTarget(x, slope, second);
    if (second != second) {
      EvalTarget(x + step, other, unused);
      second = (other - slope) / step;
    }
  } else {  // the parabola through three values
    const double f0 = f_.Eval(x), f1 = f_.Eval(x + step), f2 = f_.Eval(x + 2.0 * step);
    // For x squared at 0 with step h the values 0, h², 4h² give slope 0 and second derivative 2.
    slope = (4.0 * f1 - 3.0 * f0 - f2) / (2.0 * step), second = (f0 - 2.0 * f1 + f2) / (step * step);
  }
  const double reach =
      std::max({kVekMathEndReach * accuracy_.VariableUnit(), 1e-9 * (high_ - low_), 4.0 * accuracy_.Root()});
  // Slope over second derivative estimates the distance to the stationary point, which must lie
  // within reach: slope 1e-8 and second derivative 2 put it 5e-9 away.
  return std::fabs(slope) <= noise_ || std::fabs(slope) <= reach * std::fabs(second);
}

bool VekEngineX::IsConstant(const VekMathSmallArray<Extremum, 32>& extrema) const {
  const double spread = accuracy_.Spread(size_);
  if (most_ - least_ > 100.0 * spread) return false;  // the range known so far is at most a few times too wide
  double least = HUGE_VAL, most = -HUGE_VAL;
  const auto count = [&](double x) {
    const double value = f_.Eval(x);
    least = std::min(least, value), most = std::max(most, value);
  };
  // The known range may be too wide, so real values decide; std::min and std::max with the new
  // value second ignore NaN.
  count(low_), count(0.5 * (low_ + high_)), count(high_);
  for (const Extremum& extremum : extrema) count(extremum.x);
  return most - least <= spread;
}

VekMathInterval VekEngineX::Image(const VekMathFunctionX& f, const VekMathInterval& domain,
                                  const VekTolerance& tolerance, const VekMathAttrScaleOption* option) {
  double low, high;
  if (!GetDomain(domain, low, high)) return VekMathInterval();
  VekMathAttrList attributes;
  VekMathAttrTolObject tolObject(tolerance);
  VekMathAttrScaleOption powers(1, 1);
  if (tolerance.IsScaleNeeded()) {
    attributes.AddAttribute(tolObject);
    if (option) {
      powers = *option;
      attributes.AddAttribute(powers);
    }
  }
  double least = HUGE_VAL, most = -HUGE_VAL;
  const auto count = [&](double x) {
    const double value = f.Eval(x);
    if (value == value) least = std::min(least, value), most = std::max(most, value);
  };
  // The ends are counted first, and they alone give the result when the domain is too short to
  // search.
  count(low), count(high);
  VekEngineX engine(f, low, high, &attributes, true);
  if (high - low > engine.accuracy_.Root()) {
    engine.FindForm();
    engine.Decompose();
    engine.SettleNodes();
    VekMathSmallArray<Extremum, 32> extrema;
    engine.ReadExtrema(extrema, 0);
    for (const Extremum& extremum : extrema) count(extremum.x);
    // At a kink or jump a node may hold a more extreme value than the extrema do.
    for (const Node& node : engine.nodes_)
      if (node.isRough) count(node.x);
  }
  // If no value was defined, least is still above most and the default interval is returned.
  return least <= most ? VekMathInterval(least, most) : VekMathInterval();
}
