/*
 * Evaluates the input of the approximation, either a surface or three functions of u and v, behind
 * one interface. For a surface, SetRange notes the first and last patch of the range, and the
 * evaluations and CreateCutting then stay within these patches. Functions have no patches, so they
 * are called directly and offer no cuts.
 */
#include "VekFrFApproxSurfaceSource.h"

#include <algorithm>

#include "VekFrFApproxCutting.h"
#include "VekKnotVector.h"
#include "VekMathFunctionXY.h"
#include "VekSurface.h"
#include "pelmora/framework/VekIsGiven.h"

void VekFrFApproxSurfaceSource::SetRange(const double low[2], const double high[2]) {
  if (!surface_) return;
  double unused;
  VekSurLimits(low[0], low[1], high[0], high[1], surface_->GetParamReference())
      .GetLocalExtremities(unused, unused, unused, unused, first_[0], first_[1], last_[0], last_[1]);
}

// A parameter on a patch border may be assigned to the neighbour outside the range. With patches 2
// to 4 in range, the upper end found in patch 5 is attached to 4 instead.
VekSurParam VekFrFApproxSurfaceSource::CreateParam(double u, double v) const {
  VekSurParam param = surface_->CreateParam(u, v);
  param.AttachTo(std::clamp(param.GetPatchU(), first_[0], last_[0]),
                 std::clamp(param.GetPatchV(), first_[1], last_[1]));
  return param;
}

bool VekFrFApproxSurfaceSource::IsComplete() const {
  return surface_ ? VekIsGiven(surface_) : functions_[0] && functions_[1] && functions_[2];
}

VekMathPoint VekFrFApproxSurfaceSource::EvalPoint(double u, double v) const {
  if (surface_) return surface_->EvalPoint(CreateParam(u, v));
  return {functions_[0]->Eval(u, v), functions_[1]->Eval(u, v), functions_[2]->Eval(u, v)};
}

void VekFrFApproxSurfaceSource::Eval(double u, double v, int direction, VekFrFApproxFunctionX::Side side, double* value,
                                     double* first, double* second) const {
  if (!surface_) {
    for (int k = 0; k < 3; ++k) {
      value[k] = functions_[k]->Eval(u, v);
      if (first)
        first[k] = direction == 0 ? functions_[k]->EvalFirstDerivX(u, v) : functions_[k]->EvalFirstDerivY(u, v);
      if (second)
        second[k] = direction == 0 ? functions_[k]->EvalSecondDerivX2(u, v) : functions_[k]->EvalSecondDerivY2(u, v);
    }
    return;
  }
  VekSurParam param = CreateParam(u, v);
  if (side == VekFrFApproxFunctionX::kEnd) {  // the high corner of a rectangle belongs to the patch that ends there
    // Taking the parameter as the high corner of a rectangle yields the patch below a break, so
    // derivatives there come from the side that ends. Only the running direction changes, and not
    // below the first patch of the range.
    const VekSurParam end = VekSurLimits(surface_->GetMaxLimits().GetLow(), param, 1).GetHigh();
    param.AttachTo(direction == 0 ? std::max(end.GetPatchU(), first_[0]) : param.GetPatchU(),
                   direction == 1 ? std::max(end.GetPatchV(), first_[1]) : param.GetPatchV());
  }
  VekMathPoint point;
  surface_->EvalPoint(param, point);
  for (int k = 0; k < 3; ++k) value[k] = point[k];
  if (first) {
    VekMathVector d[2];
    surface_->EvalFirstDeriv(param, d[0], d[1]);
    for (int k = 0; k < 3; ++k) first[k] = d[direction][k];
  }
  if (second) {
    VekMathVector d[3];
    surface_->EvalSecondDeriv(param, d[0], d[1], d[2]);
    // The three derivatives are uu, uv and vv; doubling the direction picks 0 or 2 and skips the
    // mixed one.
    for (int k = 0; k < 3; ++k) second[k] = d[2 * direction][k];
  }
}

// Collects the places where the input may be less smooth, each with the order of the derivative
// that may jump.
VekFrFApproxCutting VekFrFApproxSurfaceSource::CreateCutting(int direction, const VekTolerance& tolerance) const {
  if (!surface_) return VekFrFApproxCutting(tolerance);
  const VekKnotVector* knots = direction == 0 ? surface_->GetKnotVectorU() : surface_->GetKnotVectorV();
  VekFrFApproxCutting cutting = VekFrFApproxCutting::BuildCuttingFromKnotVector(knots, tolerance);
  if (direction == 0)  // a profile across the patches of another surface may bend between knots
    for (const double place : surface_->GetInnerLines(2)) cutting.Add(2, place);
  if (knots) return cutting;
  // What was turned or extruded has the patches of its profile, but no knots.
  for (int patch = first_[direction] + 1; patch <= last_[direction]; ++patch) {
    // Starting after the first patch leaves out the low end of the range: patches 2 to 4 give the
    // starts of 3 and 4. Continuity 1 across them means that order 2 may jump.
    const VekSurLimits limits =
        surface_->GetPatchLimits(direction == 0 ? patch : first_[0], direction == 1 ? patch : first_[1]);
    double low[2], high[2];
    limits.GetExtremities(low[0], low[1], high[0], high[1]);
    cutting.Add(surface_->GetContinuityAcrossPatches() + 1, low[direction]);
  }
  return cutting;
}
