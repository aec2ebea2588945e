/*
 * Handles an interval of curve parameters: setting, testing, intersecting, extending and mapping
 * it. Each end keeps its arc and local parameter, while most comparisons use global values.
 * Setting an end or both puts state_ to 0, and an intersection without common part calls SetEmpty.
 * Many operations ask for emptiness first, because the ends of an empty interval carry no meaning.
 */
#include "VekCrvLimits.h"

#include <algorithm>
#include <utility>

#include "VekCrvParamReference.h"
#include "VekGeoObInError.h"
#include "VekKnotVector.h"
#include "VekOzmnull.h"
#include "VekSurLimits.h"

VekCrvLimits::VekCrvLimits(const VekCrvParam& low, const VekCrvParam& high, int verification)
    : low_(low), high_(high), state_(0) {
  // Without verification the ends are taken as they are, even reversed. Otherwise both need the
  // same reference, and they are exchanged when out of order.
  if (verification == 0) return;
  if (low.GetReference() != high.GetReference())
    VekOzmThrowFunction(new VekGeoObInError(1000, "GeoObInParameterOutsideLimits_ERR_1000"), __FILE__, __LINE__);
  if (high_ < low_) std::swap(low_, high_);
}

VekCrvLimits::VekCrvLimits(double low, double high, const VekCrvParamReference* reference) {
  SetExtremities(low, high, reference);
}

void VekCrvLimits::GetLocalExtremities(double& lowLocal, double& highLocal, int& lowArc, int& highArc) const {
  lowLocal = low_.GetLocalParam(), lowArc = low_.GetArc();
  highLocal = high_.GetLocalParam(), highArc = high_.GetArc();
  const VekKnotVector* knots = GetReference() ? GetReference()->GetKnotVector() : nullptr;
  if (!knots) return;
  double start, span;
  // A low end that stands at the end of its arc goes to the next one, a high end at the start of its arc to the one
  // before.
  knots->GetInternalExtremities(lowArc, start, span);
  // With arcs of length 2, a low end at 2 on arc 1 and a high end at 0 on arc 3 become arc 2 from
  // 0 to 2. No arc of zero length is left for callers that loop over the arcs.
  if (lowArc < highArc && lowLocal >= span) ++lowArc, lowLocal = 0;
  if (lowArc < highArc && highLocal <= 0) knots->GetInternalExtremities(--highArc, start, highLocal);
  // A knot given from both sides, the later arc first: one place, on one arc.
  if (lowArc > highArc) highArc = lowArc, highLocal = lowLocal + (high_ - low_);
}

void VekCrvLimits::SetLow(const VekCrvParam& low) {
  low_ = low;
  // An empty interval becomes a single point. The test must come before state_ is reset.
  if (IsEmpty()) high_ = low;
  state_ = 0;
}

void VekCrvLimits::SetHigh(const VekCrvParam& high) {
  high_ = high;
  if (IsEmpty()) low_ = high;
  state_ = 0;
}

void VekCrvLimits::SetExtremities(const VekCrvParam& low, const VekCrvParam& high) {
  // The order of the ends is not checked here.
  low_ = low, high_ = high, state_ = 0;
}

void VekCrvLimits::SetExtremities(double low, double high, const VekCrvParamReference* reference) {
  low_.SetParam(low, reference);
  high_.SetParam(high, reference);
  state_ = 0;
}

bool VekCrvLimits::IsContaining(const VekCrvParam& param, double tolerance) const {
  // A positive tolerance widens the interval at both ends.
  return !IsEmpty() && param.GetParam() >= GetLowParam() - tolerance && param.GetParam() <= GetHighParam() + tolerance;
}

bool VekCrvLimits::IsContaining(const VekCrvLimits& other, double tolerance) const {
  // An interval has no gaps, so containing both ends is enough. An empty one is not contained in
  // any other.
  return !other.IsEmpty() && IsContaining(other.low_, tolerance) && IsContaining(other.high_, tolerance);
}

bool VekCrvLimits::IsIntersecting(const VekCrvLimits& other, double tolerance) const {
  return !IsEmpty() && !other.IsEmpty() && GetLowParam() <= other.GetHighParam() + tolerance &&
         other.GetLowParam() <= GetHighParam() + tolerance;
}

int VekCrvLimits::SetToIntersection(const VekCrvLimits& other) {
  if (!IsIntersecting(other)) {
    SetEmpty();
  } else {
    // The inner end is taken over as a whole parameter, with its arc: [0, 5] and [3, 8] give [3,
    // 5].
    if (low_ < other.low_) low_ = other.low_;
    if (high_ > other.high_) high_ = other.high_;
  }
  return state_;
}

int VekCrvLimits::SetToIntersection(const VekCrvLimits& a, const VekCrvLimits& b) {
  // Works on a copy, so that either argument may be this object itself.
  VekCrvLimits result(a);
  result.SetToIntersection(b);
  *this = result;
  return state_;
}

void VekCrvLimits::AddInside(const VekCrvParam& param) {
  if (IsEmpty()) {
    // The first parameter makes an interval of zero length, which later ones extend.
    SetExtremities(param, param);
  } else {
    if (param < low_) low_ = param;
    if (param > high_) high_ = param;
  }
}

void VekCrvLimits::AddInside(const VekCrvLimits& other) {
  if (other.IsEmpty()) return;
  if (IsEmpty()) {
    *this = other;
  } else {
    AddInside(other.low_);
    AddInside(other.high_);
  }
}

double VekCrvLimits::DistanceTo(const VekCrvParam& param) const {
  // Inside, both differences are at most 0 and the result is 0. For [2, 5], the parameter 7 gives
  // 2.
  return std::max({0.0, GetLowParam() - param.GetParam(), param.GetParam() - GetHighParam()});
}

void VekCrvLimits::GetEquivalentLimits(const VekSurLimits& reference, const VekSurLimits& target, VekIsoParameter kind,
                                       VekCrvLimits& out) const {
  if (IsEmpty() || (kind != VekIsoU && kind != VekIsoV)) {
    VekOzmnull();
    out.SetEmpty();
    return;
  }
  double from[4], to[4];  // u low, v low, u high, v high
  reference.GetExtremities(from[0], from[1], from[2], from[3]);
  target.GetExtremities(to[0], to[1], to[2], to[3]);
  // Along a curve of constant u the parameter v runs, and the other way round; run picks that pair
  // of extremities.
  const int run = kind == VekIsoU ? 1 : 0;
  const double length = from[run + 2] - from[run], low = GetLowParam(), width = GetHighParam() - low;
  const auto map = [&](double x) {
    // A reference of zero length maps everything to the low end, which avoids a division by 0. If
    // v from 0 to 10 corresponds to [0, 1], a target from 2 to 5 gives [0.2, 0.5]; targets beyond
    // the reference are extrapolated.
    if (x == from[run] || length == 0) return low;  // ends stay exact
    return x == from[run + 2] ? GetHighParam() : low + width * ((x - from[run]) / length);
  };
  out.SetExtremities(map(to[run]), map(to[run + 2]), GetReference());
}

bool VekCrvLimits::operator==(const VekCrvLimits& other) const {
  // Two empty intervals are equal whatever ends they still hold.
  return IsEmpty() || other.IsEmpty() ? IsEmpty() == other.IsEmpty() : low_ == other.low_ && high_ == other.high_;
}
