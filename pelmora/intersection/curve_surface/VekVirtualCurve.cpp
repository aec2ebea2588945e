/*
 * Wraps a curve with limits of its own, kept as an arc number and a local parameter for each end,
 * so that a narrower range can be evaluated without changing the curve's limits. SetCurve resets
 * what depends on the curve and SetLimits drops the cached box, so excluded ranges have to be
 * added after SetCurve. Evaluation and limits turn the pairs into curve parameters through
 * GetCrvParam. The factory may be null: then the default tolerance applies and projection is left
 * to the curve.
 */
#include "pelmora/intersection/VekVirtualCurve.h"

#include <algorithm>
#include <cmath>

#include "VekCurve.h"
#include "VekGeoFactory.h"
#include "VekMathCircle.h"
#include "VekMathInterval.h"
#include "VekMathLine.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoTools.h"

VekVirtualCurve::VekVirtualCurve(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve)
    : factory_(factory), configuration_(configuration) {
  SetCurve(curve);
}

VekVirtualCurve::~VekVirtualCurve() = default;

const VekTolerance& VekVirtualCurve::GetTolerance() const {
  return factory_ ? factory_->GetToleranceObject() : VekGetDefaultTolerance();
}

VekCrvParam VekVirtualCurve::GetCrvParam(const VekVirtualCurveParam& param) const {
  return curve_->CreateParam(param.Local, param.Arc);
}

// The old state is cleared before the null test, so a null curve leaves no form, excluded range or
// box behind, though low_ and high_ keep their values. The limits come last because they are read
// from the new curve.
void VekVirtualCurve::SetCurve(VekCurve* curve) {
  curve_ = curve;
  form_.reset();
  RemoveExcludedRanges();
  hasBox_ = false;
  if (!curve) return VekOzmnull();
  form_.reset(curve->CreateMathCurve());
  SetLimits(curve->GetLimits());
}

// New limits make the cached box stale. Excluded ranges stay, since they are held as limits on the
// curve and not relative to these.
void VekVirtualCurve::SetLimits(const VekCrvLimits& limits) {
  limits.GetLocalExtremities(low_.Local, high_.Local, low_.Arc, high_.Arc);
  hasBox_ = false;
}

void VekVirtualCurve::GetLimits(VekCrvLimits& limits) const {
  if (!curve_) return VekOzmnull();
  limits = VekCrvLimits(GetCrvParam(low_), GetCrvParam(high_));
}

void VekVirtualCurve::GetParamRange(double& low, double& high) const {
  low = GetGlobalParam(low_), high = GetGlobalParam(high_);
}

void VekVirtualCurve::GetCurveMaxLimits(VekCrvLimits& limits) const {
  if (!curve_) return VekOzmnull();
  limits = curve_->GetMaxLimits();
}

void VekVirtualCurve::GetParam(double global, VekVirtualCurveParam& param) const {
  // Without a curve, arc 1 with the global value as local parameter stands in, which
  // GetGlobalParam turns back into the same number.
  param = {1, global};
  if (!curve_) return;
  const VekCrvParam on = curve_->CreateParam(global);
  param = {on.GetArc(), on.GetLocalParam()};
}

double VekVirtualCurve::GetGlobalParam(const VekVirtualCurveParam& param) const {
  return curve_ ? GetCrvParam(param).GetParam() : param.Local;
}

void VekVirtualCurve::GetLimitsFromGlobal(double from, double to, VekCrvLimits& limits) const {
  if (!curve_) return VekOzmnull();
  limits = VekCrvLimits(curve_->CreateParam(from), curve_->CreateParam(to));
}

// --- Evaluation

void VekVirtualCurve::EvalPoint(const VekVirtualCurveParam& param, VekMathPoint& point) const {
  if (!curve_) return VekOzmnull();
  point = curve_->EvalPoint(GetCrvParam(param));
}

void VekVirtualCurve::EvalFirstDerivative(const VekVirtualCurveParam& param, VekMathVector& derivative) const {
  if (!curve_) return VekOzmnull();
  derivative = curve_->EvalFirstDeriv(GetCrvParam(param));
}

void VekVirtualCurve::EvalLimitPoints(VekMathPoint& low, VekMathPoint& high) const {
  EvalPoint(low_, low), EvalPoint(high_, high);
}

bool VekVirtualCurve::IsSameParam(const VekVirtualCurveParam& a, const VekVirtualCurveParam& b,
                                  double tolerance) const {
  // Without a curve only the local parameters count and the arcs are ignored.
  if (!curve_) return std::fabs(a.Local - b.Local) < tolerance;
  return VekGeoTools::VekGetConfusion(factory_, configuration_.Get(), GetCrvParam(a), GetCrvParam(b), curve_, tolerance,
                                      1) != 0;
}

bool VekVirtualCurve::IsLine() const { return form_ && form_->IsATypeOf(VekMathCurve::kLine); }
bool VekVirtualCurve::IsCircle() const { return form_ && form_->IsATypeOf(VekMathCurve::kCircle); }

// --- Arcs and boxes

void VekVirtualCurve::GetArcLocalRange(int arc, double& from, double& to) const {
  if (!curve_) return VekOzmnull();
  const VekCrvLimits limits = curve_->GetArcLimits(arc);
  if (limits.IsEmpty()) {
    from = to = arc == low_.Arc ? low_.Local : arc == high_.Arc ? high_.Local : 0;
    return;
  }
  // Only the arcs that hold an end are cut. With limits from arc 2 at 0.3 to arc 4 at 0.6, arc 2
  // starts at 0.3, arc 3 is whole and arc 4 stops at 0.6.
  from = arc == low_.Arc ? low_.Local : limits.GetLow().GetLocalParam();
  to = arc == high_.Arc ? high_.Local : limits.GetHigh().GetLocalParam();
}

void VekVirtualCurve::GetArcCoordinateFunctions(int arc, const VekMathFunctionX*& x, const VekMathFunctionX*& y,
                                                const VekMathFunctionX*& z) const {
  if (!curve_) return VekOzmnull();
  curve_->GetArcEquation(arc, x, y, z);
}

void VekVirtualCurve::GetArcBox(int arc, VekMathBox& box) const {
  if (!curve_) return VekOzmnull();
  curve_->GetArcBox(arc, box);
}

bool VekVirtualCurve::GetBoundingBox(VekMathBox& box) {
  if (!curve_) return false;
  if (!hasBox_) {
    VekCrvLimits limits;
    GetLimits(limits);
    // By the older rule a place is outside even by rounding.
    const bool allowsNoise = GetOzmLevel(configuration_.Get(), "VekVirtualCurve::GetBoundingBox") >=
                             VekOzmVersionLevel_IntersectionCrvSur_VirtualCrv_BoundingBox;
    // The box below belongs to the curve within the curve's own limits, so it encloses this range
    // only if the range lies inside them. It may be larger than the range needs.
    if (!curve_->GetLimits().IsContaining(limits, allowsNoise ? GetTolerance().MinLength() : 0)) return false;
    curve_->GetBoundingBox(box_);
    hasBox_ = true;
  }
  box = box_;
  return true;
}

int VekVirtualCurve::ProjectPoint(const VekMathPoint& point, VekVirtualCurveParam& param, bool useMaxLimits) const {
  if (!curve_) return 0;
  VekCrvLimits limits;
  GetLimits(limits);
  // The closed forms need the factory's resolution. When form or factory is missing the curve
  // inverts the point itself, and useMaxLimits has no effect.
  if (!form_ || !factory_) {
    VekCrvParam on;
    const int found = curve_->InvertPoint(point, limits, on);
    if (found != 0) param = {on.GetArc(), on.GetLocalParam()};
    return found;
  }
  if (useMaxLimits && IsCircle()) limits = curve_->GetMaxLimits();
  const double resolution = factory_->GetResolution();
  double low, high, w[2];
  limits.GetExtremities(low, high);
  int found = 0;
  if (IsLine()) {
    found = static_cast<const VekMathLine&>(*form_).GetParam(point, w, resolution, low, high);
  } else if (IsCircle()) {
    const bool isScaled =
        GetOzmLevel(configuration_.Get(), "VekVirtualCurve::ProjectPoint") >= VekOzmVersionLevel_Sweep_XScaleR25SP1;
    found = static_cast<const VekMathCircle&>(*form_).GetParam(point, low, high, resolution,
                                                               isScaled ? GetTolerance() : VekGetDefaultTolerance(), w);
  }
  if (found == 0) return 0;
  // Only the first solution is handed out, even when the return value 2 tells of more.
  GetParam(w[0], param);
  return found == 1 ? 1 : 2;
}

// --- Excluded ranges

void VekVirtualCurve::AddExcludedRange(const VekVirtualCurveParam& a, const VekVirtualCurveParam& b) {
  if (!curve_) return VekOzmnull();
  excluded_.push_back(VekCrvLimits(GetCrvParam(a), GetCrvParam(b), 1));
}

// Returns -1 when no excluded range meets the stretch; `free` is then empty and the caller has to
// take the whole stretch as free. Returns 0 when nothing usable is left, otherwise the number of
// free pieces, given in local parameters.
int VekVirtualCurve::SplitByExcludedRanges(int arc, double from, double to, std::vector<VekMathInterval>& free) const {
  free.clear();
  if (excluded_.empty() || !curve_) return -1;
  const double start = GetGlobalParam({arc, from}), end = GetGlobalParam({arc, to});
  std::vector<VekMathInterval> known;  // global
  for (const VekCrvLimits& range : excluded_) {
    const double low = range.GetLowParam(), high = range.GetHighParam();
    if (high < start || low > end) continue;
    if (low <= start + GetTolerance().MinLength() && high >= end - GetTolerance().MinLength()) return 0;
    known.push_back(VekMathInterval(std::max(low, start), std::min(high, end)));
  }
  if (known.empty()) return -1;
  std::ranges::sort(known, [](const VekMathInterval& a, const VekMathInterval& b) { return a.GetMin() < b.GetMin(); });
  const double least = GetTolerance().Epsg();
  double reached = start;
  const auto keep = [&](double low, double high) {
    // Shifting back from global to local relies on both running at the same rate within an arc.
    // Gaps no longer than Epsg are dropped, negative ones included.
    if (high - low > least) free.push_back(VekMathInterval(from + (low - start), from + (high - start)));
  };
  // With local 0 to 10 at global 20 to 30 and exclusions 22 to 25 and 24 to 27, the gap 20 to 22
  // becomes 0 to 2, the next one is negative and drops out, and 27 to 30 becomes 7 to 10.
  for (const VekMathInterval& range : known) {
    keep(reached, range.GetMin());
    // The maximum keeps a range nested in an earlier one from pulling the reached place back.
    reached = std::max(reached, range.GetMax());
  }
  keep(reached, end);
  return static_cast<int>(free.size());
}
