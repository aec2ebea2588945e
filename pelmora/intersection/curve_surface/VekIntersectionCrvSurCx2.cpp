/*
 * Holds the inputs, options and results of intersecting a curve with a surface, and lets a caller
 * walk the results with two cursors: one over single points, one over stretches where the curve
 * lies on the surface. A new curve or surface drops the results first. The getters read the entry
 * under a cursor, so NextPoint or NextCurve has to succeed before them. Results are kept as
 * parameters, and 3D points and geometry objects are made from these on request.
 */
#include "pelmora/intersection/VekIntersectionCrvSurCx2.h"

#include <algorithm>
#include <cmath>

#include "VekCrvSurSearch.h"
#include "VekCurve.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPointOnCurve.h"
#include "VekPointOnSurface.h"
#include "VekResultCursor.h"
#include "VekSurface.h"
#include "VekTimerOf.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/framework/VekRequireFinite.h"

VekIntersectionCrvSurCx2::VekIntersectionCrvSurCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                   VekCurve* curve, VekSurface* surface)
    : VekIntersectionCrvSur(factory),
      configuration_(configuration),
      level_(GetOzmLevel(configuration, "VekIntersectionCrvSurCx2::VekIntersectionCrvSurCx2")) {
  // Qualified, because a constructor cannot reach an override further down. The call also puts the
  // cursors at -1 through Reset.
  VekIntersectionCrvSurCx2::SetCurve(curve);
  // SetSurface would return early on null and leave the base surface and the limits unset.
  TakeSurface(surface);
  VekReportMissing(factory);
  tolerance_ = GetModelTolerance().Resolution();
}

// The results and the search go while the inputs still exist.
VekIntersectionCrvSurCx2::~VekIntersectionCrvSurCx2() {
  Reset();
  search_.reset();
  surface_ = nullptr;
  VekGeoQBRScaleManager::DeleteScaleManager(this);  // closes the container of the inputs
}

// A null surface is stored as such, with default limits. The results are not cleared here, so
// SetSurface calls Reset before.
void VekIntersectionCrvSurCx2::TakeSurface(VekSurface* surface) {
  if (VekReportMissing(surface)) surface = nullptr;
  surface_ = surface;
  // The type test for a plane and the spline work on this one, while the limits come from the
  // surface as given.
  baseSurface_ = surface ? surface->GetBasicSurface() : nullptr;
  SetSurfaceLimits(surface ? surface->GetLimits() : VekSurLimits());
  search_.reset();
}

// A cursor at -1 stands before the first result. Options, limits and tolerance stay as they are.
void VekIntersectionCrvSurCx2::Reset() {
  points_.clear(), curves_.clear();
  currentPoint_ = currentCurve_ = -1;
  isMixed_ = false;
}

const VekString* VekIntersectionCrvSurCx2::GetOperatorId() { return VekIdOf<"VekIntersectionCrvSur">(); }
VekGeoOpTimer* VekIntersectionCrvSurCx2::GetTimer() { return VekTimerOf<"VekIntersectionCrvSur">(); }

long VekIntersectionCrvSurCx2::GetNumberOfEvaluations() const {
  return search_ ? search_->GetNumberOfEvaluations() : 0;
}

// --- Options

void VekIntersectionCrvSurCx2::SetCurve(VekCurve* curve) {
  Reset();
  if (VekReportMissing(curve)) curve = nullptr;
  curve_ = curve;
  // Limits set earlier are lost here, so SetCurveLimits has to come after SetCurve.
  crvLimits_ = curve ? curve->GetLimits() : VekCrvLimits();
}

void VekIntersectionCrvSurCx2::SetSurface(VekSurface* surface) {
  // Null leaves the former surface and its results in place, whereas SetCurve stores the null.
  if (VekReportMissing(surface)) return;
  Reset();
  TakeSurface(surface);
}

void VekIntersectionCrvSurCx2::SetCurveLimits(const VekCrvLimits& limits) {
  crvLimits_ = limits;
  // Without a curve, with limits that are not finite or at an older level, the limits stay as
  // given.
  if (!curve_ || !VekIsFinite(limits) || level_ < VekOzmVersionLevel_IntersectionSurSur_PLinePLineCanonical) return;
  const VekCrvLimits all = curve_->GetMaxLimits();
  // An intersection would lose such a range, so each end is clamped by itself. With 0 to 10 as the
  // widest limits, 8 to 2 stays as it is and 12 to 2 becomes 10 to 2.
  if (limits.GetHigh() < limits.GetLow())  // over the closing point
    crvLimits_ = VekCrvLimits(std::clamp(limits.GetLow(), all.GetLow(), all.GetHigh()),
                              std::clamp(limits.GetHigh(), all.GetLow(), all.GetHigh()));
  else
    crvLimits_.SetToIntersection(all);
}

void VekIntersectionCrvSurCx2::SetAdmissibleInit(const VekMathSetOfPointsND& wuv) {
  // Rows are read as (w, u, v), so fewer than three coordinates cannot do.
  if (wuv.GetDimension() < 3)
    VekRaiseInput(VekGeoOpeInputError::InvalidArgument, "VekMathSetOfPointsND", "SetAdmissibleInit");
  options_.admissibleInit = true;
  // An empty set turns the option on without storing places. Otherwise a copy is kept, and the
  // caller's set may go.
  if (wuv.GetNumberOfPoints() > 0) admissible_ = std::make_unique<VekMathSetOfPointsND>(wuv);
}

void VekIntersectionCrvSurCx2::SetTryOnlyConfusion(const VekCrvParam& start, const VekSurParam& startUV,
                                                   const VekCrvParam& end, const VekSurParam& endUV,
                                                   VekBoolean tryOnly) {
  options_.tryOnlyConfusion = tryOnly != 0;
  // Stored whatever tryOnly says.
  expected_[0] = {start, startUV}, expected_[1] = {end, endUV};
}

void VekIntersectionCrvSurCx2::SetTryOnlyConfusion(const VekCrvParam& start, const VekSurParam& startUV,
                                                   const VekCrvParam& end, const VekSurParam& endUV,
                                                   VekBoolean checkExit, VekBoolean tryOnly) {
  // The shorter overload leaves this option as it was. Here its argument stands before tryOnly.
  options_.checkConfusionExit = checkExit != 0;
  SetTryOnlyConfusion(start, startUV, end, endUV, tryOnly);
}

// --- Points

const VekIntersectionCrvSurCx2::Point& VekIntersectionCrvSurCx2::GetCurrentPoint(const char* method) const {
  return VekGetCurrent(points_, currentPoint_, "NextPoint", method);
}

VekBoolean VekIntersectionCrvSurCx2::NextPoint() { return VekGoOn(currentPoint_, GetNumberOfPoints()); }

VekCartesianPoint* VekIntersectionCrvSurCx2::GetCartesianPoint() const {
  const auto& point = GetCurrentPoint("GetCartesianPoint");
  if (VekReportMissing(curve_)) return nullptr;  // removed since, or its container closed
  return GetFactory()->CreateCartesianPoint(curve_->EvalPoint(point.w));
}

VekPointOnCurve* VekIntersectionCrvSurCx2::GetPointOnCurve() const {
  return GetFactory()->CreatePointOnCurve(GetCurveParam(), curve_);
}

VekCrvParam VekIntersectionCrvSurCx2::GetCurveParam() const { return GetCurrentPoint("GetCurveParam").w; }

VekPointOnSurface* VekIntersectionCrvSurCx2::GetPointOnSurface() const {
  return GetFactory()->CreatePointOnSurface(GetCurrentPoint("GetPointOnSurface").uv, surface_);
}

VekSurParam VekIntersectionCrvSurCx2::GetSurfaceParam() const { return GetCurrentPoint("GetSurfaceParam").uv; }

// Gives 1 where the curve passes along the surface normal, -1 where it passes against it or there
// is no normal, and 5 where it is nearly tangent.
int VekIntersectionCrvSurCx2::GetPointSign() const {
  constexpr int kTangent = 5;
  const VekCrvParam w = GetCurveParam();
  const VekSurParam uv = GetSurfaceParam();
  VekMathVector normal;
  if (!surface_->EvalNormal(uv, normal)) return -1;
  const VekMathVector along = curve_->EvalFirstDeriv(w);
  const double through = normal * along;
  constexpr double kSquareSine = 1e-4;  // about half a degree
  // The product is both lengths times the sine of the angle between curve and surface, so squares
  // compare without a root or a division. For unit vectors, 0.005 gives 1e-4 > 2.5e-5 and counts
  // as tangent, while 0.02 gives 1e-4 < 4e-4 and counts as a crossing.
  if (normal.SquareNorm() * along.SquareNorm() * kSquareSine > through * through) return kTangent;
  return through > 0 ? 1 : -1;
}

// --- Confusions

const VekCrvSurResultCurve& VekIntersectionCrvSurCx2::GetCurrentCurve(const char* method) const {
  return VekGetCurrent(curves_, currentCurve_, "NextCurve", method);
}

VekCrvSurResultCurve& VekIntersectionCrvSurCx2::GetCurrentCurve(const char* method) {
  return const_cast<VekCrvSurResultCurve&>(std::as_const(*this).GetCurrentCurve(method));
}

// The p-curve is dropped as the cursor leaves its solution, and one already transferred is left
// alone.
VekBoolean VekIntersectionCrvSurCx2::NextCurve() {
  // By the older rule each pass makes new p-curves.
  if (level_ < VekOzmVersionLevel_IntersectionCrvSur_ResultCache && currentCurve_ >= 0 &&
      currentCurve_ < GetNumberOfCurves() && !curves_[static_cast<size_t>(currentCurve_)].IsTransferred())
    curves_[static_cast<size_t>(currentCurve_)].ForgetPCurve();
  return VekGoOn(currentCurve_, GetNumberOfCurves());
}

VekMathSetOfPointsNDTwoTangents* VekIntersectionCrvSurCx2::GetSetOfPoints() const {
  VekMathSetOfPointsNDTwoTangents* points = GetCurrentCurve("GetSetOfPoints").GetPoints();
  if (!points) VekOzmnull();
  return points;
}

VekBoolean VekIntersectionCrvSurCx2::IsLinearSol() const { return GetCurrentCurve("IsLinearSol").IsLinear(); }
VekBoolean VekIntersectionCrvSurCx2::IsTransferredSol() const {
  return GetCurrentCurve("IsTransferredSol").IsTransferred();
}

int VekIntersectionCrvSurCx2::GetOrientation() const {
  VekCrvParam start, end;
  GetCurveBoundaries(start, end);
  // A solution whose first parameter is 7 and last is 3 runs against the curve and gives -1.
  return start < end ? 1 : -1;
}

VekCrvLimits VekIntersectionCrvSurCx2::GetCurveBoundaries() const {
  const VekCrvSurResultCurve& solution = GetCurrentCurve("GetCurveBoundaries");
  // These are the raw ends, without the snapping of the other overload.
  return VekCrvLimits(curve_->CreateParam(solution.GetFirstParam()), curve_->CreateParam(solution.GetLastParam()));
}

void VekIntersectionCrvSurCx2::GetCurveBoundaries(VekCrvParam& start, VekCrvParam& end) const {
  const VekCrvSurResultCurve& solution = GetCurrentCurve("GetCurveBoundaries");
  const VekTolerance& model = GetModelTolerance();
  const auto snap = [&](double w) {
    // The scale keeps this allowance from vanishing near w = 0. With a scale of 1000 and an
    // epsilon of 1e-12, w = 500 gets 1.5e-9. An end that close to a limit is replaced by the limit
    // itself, so that both compare as equal.
    const double same = (std::fabs(w) + model.Scale()) * model.RelativeEpsilon();
    for (const VekCrvParam& limit : {crvLimits_.GetLow(), crvLimits_.GetHigh()})
      if (std::fabs(w - limit.GetParam()) < same) return limit;
    return curve_->CreateParam(w);
  };
  start = snap(solution.GetFirstParam()), end = snap(solution.GetLastParam());
}
