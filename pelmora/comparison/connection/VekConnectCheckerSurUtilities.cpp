/*
 * Evaluates the first derivatives of a surface at a parameter, and copes with places where one of
 * them vanishes. The parameter is first attached to a patch that fits the limits. If exactly one
 * derivative is then null, the other coordinate is moved a little into the range and the surface
 * is evaluated again.
 */
#include "pelmora/comparison/VekConnectCheckerSurUtilities.h"

#include <algorithm>
#include <cmath>

#include "VekMathVector.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "VekToleranceOf.h"

VekConnectCheckerSurUtilities::VekConnectCheckerSurUtilities(VekGeoFactory* factory, VekSoftwareConfiguration*,
                                                             const VekSurface* surface, const VekSurLimits& limits)
    : factory_(factory), surface_(surface), limits_(limits) {}

// A step from a value towards the farther end of a range, at most half the range.
static double MoveInside(double value, double low, double high, double step) {
  step = std::min(step, 0.5 * std::fabs(high - low));
  return value - low < high - value ? value + step : value - step;
}

void VekConnectCheckerSurUtilities::AttachInside(VekSurParam& param) const {
  double u0, v0, u1, v1;
  int i0, j0, i1, j1;
  // Only the patch numbers of this call are kept; the next call overwrites the four bounds. Near a
  // bound the parameter takes that bound's patch, elsewhere it keeps its own, and if both bounds
  // are near the lower one wins.
  limits_.GetLocalExtremities(u0, v0, u1, v1, i0, j0, i1, j1);
  limits_.GetExtremities(u0, v0, u1, v1);
  const double u = param.GetParamU(), v = param.GetParamV(), near = VekToleranceOf(factory_).Epsg();
  param.AttachTo(std::fabs(u - u0) <= near   ? i0
                 : std::fabs(u - u1) <= near ? i1
                                             : param.GetPatchU(),
                 std::fabs(v - v0) <= near   ? j0
                 : std::fabs(v - v1) <= near ? j1
                                             : param.GetPatchV());
}

// Returns false without a surface or if both derivatives are null. The parameter that was really
// evaluated comes back in used, which can differ from param.
bool VekConnectCheckerSurUtilities::ComputeFirstDeriv(const VekSurParam& param, VekMathVector& Su, VekMathVector& Sv,
                                                      VekSurParam& used) const {
  if (VekReportIf(!surface_)) return false;
  const VekTolerance& tolerance = VekToleranceOf(factory_);
  used = param;
  AttachInside(used);
  surface_->EvalFirstDeriv(used, Su, Sv);
  const double null = tolerance.Resolution() / tolerance.Scale();
  const bool isNullU = Su.Norm() < null, isNullV = Sv.Norm() < null;
  if (isNullU == isNullV) return !isNullU;
  // Where the lines along v have shrunk, another u has longer ones, and the other way round.
  double u0, v0, u1, v1, u, v;
  limits_.GetExtremities(u0, v0, u1, v1);
  param.GetParams(u, v);
  const double step = 5 * tolerance.Resolution();
  // A null Sv moves u and a null Su moves v, while the other coordinate stays. The new derivatives
  // are not tested again.
  used.SetParam(isNullV ? MoveInside(u, u0, u1, step) : u, isNullU ? MoveInside(v, v0, v1, step) : v);
  surface_->EvalFirstDeriv(used, Su, Sv);
  return true;
}
