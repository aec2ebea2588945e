/*
 * Keeps the global value, the arc and the local value of a parameter in step: whichever form is
 * given, SetParam derives the rest through the reference. Without a reference, global and local
 * values are equal. IsEqualForCrvParam compares the numbers first and evaluates the curve only
 * when they differ.
 */
#include "VekCrvParam.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "VekCurve.h"
#include "VekMathPoint.h"
#include "VekReportIf.h"
#include "VekTolerance.h"

static_assert(sizeof(VekCrvParam) == 32);

void VekCrvParam::SetParam(double global, const VekCrvParamReference* reference) {
  reference_ = reference;
  global_ = global;
  if (reference)
    reference->Locate(global, arc_, local_);
  else
    arc_ = 1, local_ = global;
}

void VekCrvParam::SetParam(double local, int arc, const VekCrvParamReference* reference) {
  reference_ = reference;
  local_ = local;
  arc_ = arc;
  global_ = reference ? reference->GetGlobalParam(local, arc) : local;
}

void VekCrvParam::SetParam(double ratio, const VekCrvLimits& limits) {
  SetParam(ratio, limits.GetLow(), limits.GetHigh());
}

void VekCrvParam::SetParam(double ratio, const VekCrvParam& a, const VekCrvParam& b) {
  // Copying an end keeps its arc and local value, which matters at a knot. Between the ends, a
  // ratio of 0.25 from 2 to 10 gives 4, located by the reference of a.
  if (ratio == 0)
    *this = VekCrvParam(a);
  else if (ratio == 1)
    *this = VekCrvParam(b);
  else
    SetParam(a.global_ + ratio * (b.global_ - a.global_), a.reference_);
}

VekCrvParam& VekCrvParam::operator+=(double shift) {
  SetParam(global_ + shift);
  return *this;
}

int IsEqualForCrvParam(const VekCrvParam& a, const VekCrvParam& b, const VekCurve* curve, const VekTolerance* tolerance,
                       VekSoftwareConfiguration*) {
  if (!tolerance) tolerance = curve ? &curve->GetToleranceObject() : &VekGetDefaultTolerance();
  const double x = a.GetParam(), y = b.GetParam();
  const double size = std::max(std::fabs(x), std::fabs(y)) + tolerance->Scale();
  if (std::fabs(x - y) <= std::max(tolerance->Epsg(), size * tolerance->RelativeEpsilon())) return 1;
  if (VekReportIf(!curve)) return 0;
  if (std::abs(a.GetArc() - b.GetArc()) > 1) return 0;
  // The ends of a closed curve of few arcs are neighbours in number, not in place.
  const VekCrvLimits limits = curve->GetMaxLimits();
  const double length = limits.GetHighParam() - limits.GetLowParam();
  // On a closed curve of length 10, the values 0 and 10 differ by more than 5 and stay different.
  if (std::fabs(x - y) > 0.5 * length) return 0;
  return curve->EvalPoint(a).DistanceTo(curve->EvalPoint(b)) <= tolerance->MinLength();
}
