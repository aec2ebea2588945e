#include <algorithm>
#include <cmath>

#include "VekCurve.h"
#include "VekGeoObInError.h"
#include "VekGeoOpInError.h"
#include "VekMassPropertiesIntegratorOnCurve.h"
#include "VekMathLine.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekSoftwareConfiguration.h"
#include "VekTolerance.h"
#include "pelmora/mass/VekMassProperties1D.h"

void VekMassProperties1D::ComputeParamFromLength(const VekCrvParam& start, double length, VekCrvParam& result) {
  if (!curve_) return VekOzmnull();
  result = start;
  if (std::fabs(length) < curve_->GetToleranceObject().Epsg()) return;
  const int level = GetOzmLevel(configuration_, "VekMassProperties1D::GetParamFromLength");
  if (level >= VekOzmVersionLevel_New_GetParamFromLength) return GetParamFromLength2(start, length, result);
  // The older rule ignores the limits on a line. On any other curve, also a circle, it first measures the whole rest.
  const std::unique_ptr<VekMathCurve> form(curve_->CreateMathCurve());
  const bool isLine = dynamic_cast<const VekMathLine*>(form.get()) != nullptr;
  result = curve_->CreateParam(isLine ? start.GetParam() + length / GetSpeed(start.GetParam())
                                      : SearchParam(start, length, true));
}

void VekMassProperties1D::GetParamFromLength2(const VekCrvParam& start, double length, VekCrvParam& result) {
  if (!curve_) return VekOzmnull();
  result = curve_->CreateParam(SearchParam(start, length, false));
}

// Walks from the start by Newton's steps on the length, measured from the last place to the next one, inside a bracket
// that halves whenever the steps do not shrink.
double VekMassProperties1D::SearchParam(const VekCrvParam& start, double length, bool checksTotalFirst) const {
  const VekCrvLimits limits = curve_->GetLimits();
  if (!limits.IsContaining(start, precision_))
    (new VekGeoObInError("GeoObInParameterOutsideLimits_ERR_1000", "VekGeometricObjects"))->Throw(__FILE__, __LINE__);
  const VekTolerance& tolerance = curve_->GetToleranceObject();
  const double t0 = start.GetParam(), sign = length > 0 ? 1 : -1, target = std::fabs(length);
  if (!checksTotalFirst && curve_->HasMathCurve())
    if (const double speed = GetSpeed(t0); speed > tolerance.RelativeEpsilon()) return t0 + length / speed;

  const double end = sign > 0 ? limits.GetHighParam() : limits.GetLowParam();
  const double accuracy = integrationPrecision_;
  bool isTotalChecked = false;
  const auto isAtEnd = [&] {
    isTotalChecked = true;
    const double total = std::fabs(IntegrateLength(t0, end, accuracy));
    if (std::fabs(total - target) < precision_) return true;
    if (total < target)
      (new VekGeoOpInError("GeoOpInParameterFromLength_ERR_3150", "VekPelmora"))->Throw(__FILE__, __LINE__);
    return false;
  };
  if (checksTotalFirst && isAtEnd()) return end;

  // s counts the way from the start; `before` is known to be too short, `after` too long.
  constexpr int kMaxSteps = 60;
  double before = 0, after = std::fabs(end - t0), s = 0, step = after, excess = -target;
  for (int i = 0; i < kMaxSteps; ++i) {
    const double speed = GetSpeed(t0 + sign * s);
    double next = speed > tolerance.RelativeEpsilon() ? s - excess / speed : after + 1;
    if (next > std::fabs(end - t0) && !isTotalChecked && isAtEnd()) return end;
    if (!(next >= before && next <= after) || (i >= 2 && std::fabs(next - s) > 0.5 * step + tolerance.Epsg()))
      next = 0.5 * (before + after);
    step = std::fabs(next - s);
    // Errors of the single stretches add up: each gets a tenth of what is allowed.
    excess += sign * IntegrateLength(t0 + sign * s, t0 + sign * next, 0.1 * accuracy);
    s = next;
    (excess > 0 ? after : before) = s;
    if (std::fabs(excess) < accuracy) break;
    if (after - before < (std::fabs(t0 + sign * before) + tolerance.Scale()) * tolerance.RelativeEpsilon()) break;
  }
  // Over the rest the speed hardly changes, so the last step needs no integral.
  if (const double speed = GetSpeed(t0 + sign * s); speed > tolerance.RelativeEpsilon())
    s = std::clamp(s - excess / speed, before, after);
  return t0 + sign * s;
}
