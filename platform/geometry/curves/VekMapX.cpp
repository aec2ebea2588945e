/*
 * Carries parameters between two curves through one function, Map, and its inverse, MapBack, both
 * in the sense in which the mapping was made. Invert exchanges the sides and flips inverted_, and
 * the public Eval functions then swap the roles of the two. GetEquivalentParam adds what bare
 * numbers lack: matching ends and the right side of a knot. Further methods derive other mappings:
 * cut, simplified, composed or tabulated. Derived kinds replace Map, and may replace MapBack where
 * they have a direct formula.
 */
#include "VekMapX.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "VekComposedMapX.h"
#include "VekCrvParamReference.h"
#include "VekCurve.h"
#include "VekEdgeCurveGapUtil.h"
#include "VekFormulaBreaks.h"
#include "VekHoldsBetween.h"
#include "VekIdentityMapX.h"
#include "VekKnotVector.h"
#include "VekLinearMapX.h"
#include "VekMathBox.h"
#include "VekMathInterval.h"
#include "VekMathLinearX.h"
#include "VekOzmOutput.h"
#include "VekOzmnull.h"
#include "VekReportIf.h"
#include "VekSetOfPointsMapX.h"
#include "VekTolerance.h"

VekMapX::VekMapX(VekCurve* curve) : sides_{{curve, VekCrvLimits()}, {curve, VekCrvLimits()}} {}

VekMapX::VekMapX(VekCurve* ref, const VekCrvLimits& onRef, VekCurve* curve, const VekCrvLimits& onCurve, double gap,
                 int orientation)
    : orientation_(orientation), gap_(gap), gapTolerance_(gap), sides_{{ref, onRef}, {curve, onCurve}} {
  // Limits are stored in increasing order even for a falling mapping; the sense is kept in
  // orientation_ alone.
  for (Side& side : sides_)
    if (side.limits.GetHigh() < side.limits.GetLow())
      side.limits.SetExtremities(VekCrvParam(side.limits.GetHigh()), VekCrvParam(side.limits.GetLow()));
}

VekMapX::~VekMapX() = default;

// --- Curves and limits

int VekMapX::FindSide(const VekCurve* on) const { return on == sides_[0].curve ? 0 : on == sides_[1].curve ? 1 : -1; }

VekCurve* VekMapX::OtherCurve(const VekCurve* curve) const {
  const int side = FindSide(curve);
  return side < 0 ? nullptr : sides_[1 - side].curve;
}

// Limits keep their numbers but are tied to the new curve's parametrisation. A null curve leaves
// them untouched.
void VekMapX::SetCurves(VekCurve* ref, VekCurve* curve) {
  VekCurve* const curves[2] = {ref, curve};
  for (int i = 0; i < 2; ++i) {
    sides_[i].curve = curves[i];
    if (!curves[i] || sides_[i].limits.IsEmpty()) continue;
    // The same values on the new parametrisation.
    sides_[i].limits.SetExtremities(sides_[i].limits.GetLowParam(), sides_[i].limits.GetHighParam(),
                                    curves[i]->GetParamReference());
  }
}

VekCrvLimits VekMapX::GetSideLimits(int side) const {
  const Side& s = sides_[side];
  // Empty limits mean the whole curve, so they are looked up at each call. Without a curve they
  // stay empty.
  return s.limits.IsEmpty() && s.curve ? s.curve->GetMaxLimits() : s.limits;
}

void VekMapX::GetLimits(const VekCurve* on, VekCrvLimits& limits) const {
  const int side = FindSide(on);
  if (side < 0) VekOzmnull();
  limits = GetSideLimits(std::max(side, 0));
}

void VekMapX::GetLimits(const VekCurve* on, VekCrvParam& low, VekCrvParam& high) const {
  VekCrvLimits limits;
  GetLimits(on, limits);
  limits.GetExtremities(low, high);
}

void VekMapX::SetLimits(const VekCurve* on, const VekCrvLimits& limits) {
  const int side = FindSide(on);
  if (side < 0) return VekOzmnull();
  VekCrvLimits ordered(limits);
  if (limits.GetHigh() < limits.GetLow()) ordered.SetExtremities(limits.GetHigh(), limits.GetLow());
  sides_[side].limits = ordered;
  // A curve mapped onto itself has one range, so both sides must change together.
  if (sides_[0].curve == sides_[1].curve) sides_[1 - side].limits = ordered;
}

void VekMapX::GetDataRange(double& low, double& high) const {
  // Side inverted_ is the one that was the reference when the mapping was made, which is where Map
  // takes its variable from.
  const VekCrvLimits limits = GetSideLimits(inverted_);
  low = limits.GetLowParam(), high = limits.GetHighParam();
}

void VekMapX::GetMappingLimits(const VekCurve* on, double& low, double& high) const {
  const int side = FindSide(on);
  if (side < 0) return VekOzmnull();
  GetDataRange(low, high);
  if (side == inverted_) return;  // the side that the mapping was made from
  // The other side has no data of its own, so its range is the image of the data range, put in
  // order when the mapping falls.
  low = Map(low, 0).w, high = Map(high, 0).w;
  if (high < low) std::swap(low, high);
}

// --- Carrying parameters

VekMapX::Value VekMapX::Map(double t, int) const { return {t, 1, 0}; }

double VekMapX::MapBack(double w) const {
  double low, high;
  GetDataRange(low, high);
  // The slopes are needed too, since values beyond the ends are continued along them.
  const Value atLow = Map(low, 1), atHigh = Map(high, 1);
  if (atLow.w == atHigh.w) return low;  // constant
  // Beyond the data the mapping is a line.
  const double sense = atHigh.w > atLow.w ? 1 : -1;
  // Multiplying by sense lets one comparison serve rising and falling mappings. Where the end
  // slope is zero the line cannot be inverted, and the end itself is returned.
  if ((w - atLow.w) * sense <= 0) return atLow.dw != 0 ? low + (w - atLow.w) / atLow.dw : low;
  if ((w - atHigh.w) * sense >= 0) return atHigh.dw != 0 ? high + (w - atHigh.w) / atHigh.dw : high;
  // The start is where the chord between the ends reaches w: a quarter of the way in values gives
  // a quarter of the way in t.
  return MapBackBetween(w, low, high, low + (high - low) * ((w - atLow.w) / (atHigh.w - atLow.w)), sense);
}

// Newton's method, halving where it leaves the bracket.
double VekMapX::MapBackBetween(double w, double a, double b, double t, double sense) const {
  const double length = b - a;
  // The image of a stays before w and that of b after it, in the sense of the mapping, and each
  // round moves one of them to t. For t * t = 4 on [0, 4], starting at 1: the value 1 is too low,
  // so a becomes 1 and the next place is 2.5; its value 6.25 is too high, so b becomes 2.5 and the
  // next is 2.05.
  for (int i = 0; i < 100; ++i) {
    const Value v = Map(t, 1);
    const double f = (v.w - w) * sense;
    if (f == 0) break;
    (f < 0 ? a : b) = t;
    // With a slope of zero or of the wrong sign, next is set to a, which fails the test below and
    // so leads to halving.
    double next = v.dw * sense > 0 ? t - f / (v.dw * sense) : a;
    if (!(next > a && next < b)) next = 0.5 * (a + b);
    const double step = std::fabs(next - t);
    t = next;
    // Stops when the step is down to rounding size, measured against t or the first bracket, so
    // that a root near zero can end the loop as well.
    if (step <= 2e-16 * std::max(std::fabs(t), length)) break;
  }
  return t;
}

double VekMapX::Eval(const double& t) const { return inverted_ ? MapBack(t) : Map(t, 0).w; }
double VekMapX::EvalInverse(double w) const { return inverted_ ? Map(w, 0).w : MapBack(w); }

void VekMapX::Eval(const double& t, int options, double* f, double* df, double* d2f) const {
  // Map is asked for the highest derivative wanted, which brings the lower ones with it.
  const int order = options & VekEvalSecond ? 2 : options & VekEvalFirst ? 1 : 0;
  Value v;
  if (!inverted_) {
    v = Map(t, order);
  } else {
    const double back = MapBack(t);
    v = {back, 0, 0};
    if (order > 0) {
      const Value forth = Map(back, order);
      v.dw = forth.dw != 0 ? 1 / forth.dw : 0;
      // Derivatives of an inverse function: the first is 1 / f', the second -f'' / f'^3. For t * t
      // at t = 2 the slope 4 and second derivative 2 become 0.25 and -0.03125. A zero slope gives
      // 0 for both.
      v.d2w = -forth.d2w * v.dw * v.dw * v.dw;
    }
  }
  if (options & VekEvalValue && f) *f = v.w;
  if (options & VekEvalFirst && df) *df = v.dw;
  if (options & VekEvalSecond && d2f) *d2f = v.d2w;
}

double VekMapX::EvalFirstDeriv(const double& t) const {
  double df = 0;
  Eval(t, VekEvalFirst, nullptr, &df, nullptr);
  return df;
}

double VekMapX::EvalSecondDeriv(const double& t) const {
  double d2f = 0;
  Eval(t, VekEvalSecond, nullptr, nullptr, &d2f);
  return d2f;
}

VekMathInterval VekMapX::Eval(const VekMathInterval& t) const {
  // A monotone mapping has its extremes at the ends; a falling one delivers them in reverse, hence
  // min and max.
  const double a = Eval(t.GetMin()), b = Eval(t.GetMax());
  return VekMathInterval::Outward(std::min(a, b), std::max(a, b));
}

namespace {
// At a knot two arcs meet: the image of a parameter that stands at the end of its arc stands at the end of its arc too,
// or at the start when the sense changes.
void KeepSide(const VekCurve* from, const VekCrvParam& param, int orientation, const VekCurve* to, VekCrvParam& out) {
  const VekKnotVector* const knots = from ? from->GetKnotVector() : nullptr;
  const VekKnotVector* const image = to ? to->GetKnotVector() : nullptr;
  if (!image || image->GetNumberOfArcs() < 2) return;
  double low = 0, span = 0;
  if (knots) knots->GetInternalExtremities(param.GetArc(), low, span);
  const bool isEnd = knots && param.GetLocalParam() == span && span > 0, isStart = knots && param.GetLocalParam() == 0;
  // When the sense is reversed, the start of an arc corresponds to the end of one. The first arc
  // is left out, as no arc precedes it.
  const bool wantsEnd = orientation < 0 ? isStart && param.GetArc() > knots->GetFirstArc() : isEnd;
  if (!wantsEnd) return;
  const double epsilon = 1e-12 * (std::fabs(out.GetParam()) + out.GetLocalParam());
  // If the image came out at the start of an arc, it is rewritten as the end of the arc before,
  // which is the same place seen from the other side of the knot.
  if (out.GetLocalParam() <= epsilon && out.GetArc() > image->GetFirstArc()) {
    image->GetInternalExtremities(out.GetArc() - 1, low, span);
    to->CreateParam(span, out.GetArc() - 1, out);
  }
}
}  // namespace

int VekMapX::GetEquivalentParam(const VekCurve* on, const VekCrvParam& param, VekCrvParam& out, int) const {
  const int side = FindSide(on);
  if (VekReportIf(side < 0)) return 1;
  VekCurve* const to = sides_[1 - side].curve;
  // Both sides are the same curve, so the parameter is passed on whole, with its arc.
  if (to == on) {
    out = param;
    return 0;
  }
  const double t = param.GetParam();
  double w = side == 0 ? Eval(t) : EvalInverse(t);
  const VekCrvLimits from = GetSideLimits(side), target = GetSideLimits(1 - side);
  if (!from.IsEmpty() && !target.IsEmpty() && orientation_ != 0) {
    // The ends belong together, as long as both sides' limits have been set to match.
    const double near = 1e-12 * (std::fabs(t) + from.GetHighParam() - from.GetLowParam());
    const bool atLow = std::fabs(t - from.GetLowParam()) <= near, atHigh = std::fabs(t - from.GetHighParam()) <= near;
    if (atLow || atHigh) {
      // Low goes to low when the sense is kept and to high when it is reversed; the comparison
      // covers all four cases. With orientation -1, atLow is true and the other side false, which
      // selects the high end.
      const VekCrvParam& match = atLow == (orientation_ > 0) ? target.GetLow() : target.GetHigh();
      const VekTolerance& tolerance = to ? to->GetToleranceObject() : VekGetDefaultTolerance();
      // SetLimits may have moved one side alone. The stored end is therefore taken only if it
      // agrees with the computed value, and otherwise w stands.
      if (std::fabs(match.GetParam() - w) <= tolerance.Epsg()) {
        out = match;
        return 0;
      }
    }
  }
  out.SetParam(w, to ? to->GetParamReference() : nullptr);
  KeepSide(on, param, orientation_, to, out);
  return 0;
}

// Without two different curves there is nothing to measure, and the stored gap is returned as it
// is.
double VekMapX::ComputeMaxGap() {
  if (sides_[0].curve && sides_[1].curve && sides_[0].curve != sides_[1].curve)
    gap_ = VekMeasureGap(*this, GetSideLimits(0));
  return gap_;
}

// --- Other mappings from this one

VekMapX* VekMapX::Duplicate() const { return new VekMapX(*this); }

void VekMapX::Invert() {
  // Both changes belong together: GetMadeLimits and its companions undo the exchange by way of
  // inverted_, so Map and MapBack still find their own data. The orientation stays, as an inverse
  // runs in the same sense.
  std::swap(sides_[0], sides_[1]);
  inverted_ = 1 - inverted_;
}

int VekMapX::Restrict(const VekCrvLimits& onRef, double tolerance, int) {
  const VekCrvLimits mine = GetSideLimits(0);
  VekCrvLimits common(onRef);
  if (onRef.GetHigh() < onRef.GetLow()) common.SetExtremities(onRef.GetHigh(), onRef.GetLow());
  if (common.IsEmpty() || !mine.IsIntersecting(common, tolerance)) return -1;
  if (common.IsContaining(mine, tolerance)) return 0;
  if (common.SetToIntersection(mine) != 0) return -1;
  // The other side is worked out before the reference limits are replaced, because
  // GetEquivalentParam matches ends against the limits still in force.
  if (sides_[0].curve != sides_[1].curve) {
    VekCrvParam a, b;
    GetEquivalentParam(sides_[0].curve, common.GetLow(), a);
    GetEquivalentParam(sides_[0].curve, common.GetHigh(), b);
    sides_[1].limits = VekCrvLimits(a, b, 1);
  } else {
    sides_[1].limits = common;
  }
  sides_[0].limits = common;
  return 1;
}

VekMapX* VekMapX::Simplify(double* measured) {
  const int type = GetMapType();
  if (type <= VekMapXRestrictedIdentity || !sides_[0].curve || !sides_[1].curve || orientation_ == 0) return this;
  const VekTolerance& tolerance = sides_[0].curve->GetToleranceObject();
  const VekCrvLimits onRef = GetSideLimits(0), onCurve = GetSideLimits(1);
  // The simpler mapping may be as far off as this one already is, or by the resolution if that is
  // larger.
  const double allowed = std::max(gap_, tolerance.Resolution());
  std::unique_ptr<VekMapX> simple;
  // If both ends agree, the identity is the one candidate; otherwise a line through the ends is
  // tried, unless this already is one.
  if (orientation_ > 0 && std::fabs(onRef.GetLowParam() - onCurve.GetLowParam()) <= tolerance.Epsg() &&
      std::fabs(onRef.GetHighParam() - onCurve.GetHighParam()) <= tolerance.Epsg())
    simple = std::make_unique<VekIdentityMapX>(sides_[0].curve, onRef, sides_[1].curve, onCurve, gap_);
  else if (type != VekMapXLinear)
    simple = std::make_unique<VekLinearMapX>(sides_[0].curve, onRef, sides_[1].curve, onCurve, gap_, orientation_ < 0);
  if (!simple) return this;
  const double gap = VekMeasureGap(*simple, onRef);
  if (gap > allowed) return this;
  if (measured) *measured = gap;
  simple->gapTolerance_ = gapTolerance_;
  // This mapping is not deleted, so the caller compares the result with it to know whether there
  // is a new one to own.
  return simple.release();
}

VekMathFunctionX* VekMapX::CreateFunctionX(int direct, int, double refStart, double refEnd, double start,
                                           double end) const {
  if (GetMapType() <= VekMapXLinear && refEnd != refStart) {
    // The given ends already describe the wanted direction, so direct plays no part here. From [0,
    // 2] to 10 and 20 the slope is 5 and the constant 10.
    const double slope = (end - start) / (refEnd - refStart);
    return new VekMathLinearX(slope, start - slope * refStart);
  }
  VekMapX* function = Duplicate();
  if (!direct) function->Invert();
  return function;
}

VekMapX* VekMapX::CreateComposition(const VekMapX* first, const VekMapX* second) {
  if (VekReportIf(!first || !second)) return nullptr;
  std::unique_ptr<VekMapX> a(first->Duplicate()), b(second->Duplicate());
  // The shared curve ends the first and starts the second.
  const auto meet = [&] { return a->GetCurve() && a->GetCurve() == b->GetRefCurve(); };
  // Turning b, then a, then b again runs through all four combinations of directions. The copies
  // are turned, not the arguments.
  if (!meet()) b->Invert();
  if (!meet()) a->Invert();
  if (!meet()) b->Invert();
  if (!meet()) return nullptr;
  return new VekComposedMapX(std::move(a), std::move(b));
}

bool VekMapX::IsBetween(const VekCurve* a, const VekCurve* b) const {
  return std::all_of(std::begin(sides_), std::end(sides_),
                     [&](const Side& side) { return !side.curve || side.curve == a || side.curve == b; });
}

std::unique_ptr<VekMapX> VekMapX::CreateTable() const {
  const VekCrvLimits onRef = GetSideLimits(0), onCurve = GetSideLimits(1);
  const auto at = [&](double t) {
    VekSetOfPointsMapX::Pair pair{t, 0, 0};
    Eval(t, VekEvalUpToFirst, &pair.w, &pair.slope, nullptr);
    return pair;
  };
  const double low = onRef.GetLowParam(), high = onRef.GetHighParam();
  const VekTolerance& tolerance = sides_[0].curve ? sides_[0].curve->GetToleranceObject() : VekGetDefaultTolerance();
  std::vector<double> places{low, high};
  if (sides_[0].curve) VekAddFormulaBreaks(sides_[0].curve, low, high, places);
  std::sort(places.begin(), places.end());
  // Equal places would make an interval of no length.
  places.erase(std::unique(places.begin(), places.end()), places.end());
  // Intervals are halved until the cubics between the pairs follow the mapping; where its slope jumps, until they are
  // short.
  const double shortest = 1e-9 * (high - low);
  std::vector<VekSetOfPointsMapX::Pair> pairs{at(places[0])}, ahead;  // the next one last
  // Filled from the far end, so that the nearest place is at the back. With places 0, 4 and 8,
  // ahead holds 8, 4; if 0 to 4 is too coarse, 2 is pushed and 0 to 2 is tested next.
  for (size_t i = places.size(); --i > 0;) ahead.push_back(at(places[i]));
  while (!ahead.empty()) {
    const VekSetOfPointsMapX::Pair a = pairs.back(), b = ahead.back();
    const double h = b.t - a.t;
    // This floor ends the halving where no cubic can follow, such as at a jump of the slope.
    bool isClose = h <= shortest;
    if (!isClose) {
      const VekSetOfPointsMapX cubic(sides_[0].curve, onRef, sides_[1].curve, onCurve, {a, b});
      isClose = VekHoldsBetween([&](double share) {
        return std::fabs(cubic.Eval(a.t + share * h) - at(a.t + share * h).w) <= tolerance.Epsg();
      });
    }
    if (isClose)
      pairs.push_back(b), ahead.pop_back();
    else
      ahead.push_back(at(a.t + 0.5 * h));
  }
  std::unique_ptr<VekMapX> table(
      new VekSetOfPointsMapX(sides_[0].curve, onRef, sides_[1].curve, onCurve, std::move(pairs)));
  // The table's constructor is not given these, so they are carried over for the table to report
  // the same gap and sense.
  table->gap_ = gap_, table->gapTolerance_ = gapTolerance_, table->orientation_ = orientation_;
  return table;
}

void VekMapX::Dump(VekOzmOutput& output) const {
  output << IsA();
  for (int i = 0; i < 2; ++i) {
    // Prints the limits in effect, so a side with empty ones shows the full range of its curve.
    const VekCrvLimits limits = GetSideLimits(i);
    output << (i ? " -> " : " ") << (sides_[i].curve ? sides_[i].curve->IsA() : "number") << " ["
           << limits.GetLowParam() << ", " << limits.GetHighParam() << "]";
  }
  output << " gap " << gap_ << "\n";
}
