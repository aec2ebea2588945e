// The results for a stretch of the curve that lies on the surface.

#include <algorithm>
#include <cmath>
#include <memory>
#include <utility>

#include "VekCrvSurSearch.h"
#include "VekCrvSurSpline.h"
#include "VekCurve.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"
#include "VekLocked.h"
#include "VekMathCircle.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekOzmVersionLevels.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "pelmora/comparison/VekEdgeCurveComputation.h"
#include "pelmora/factories/CurveToolsFactories.h"
#include "pelmora/intersection/VekIntersectionCrvSurCx2.h"

// The p-curve is made at the first request and stored in the solution, so asking again does not
// build a second one.
VekPCurve* VekIntersectionCrvSurCx2::GetPCurve() {
  VekCrvSurResultCurve& solution = GetCurrentCurve("GetPCurve");
  if (!solution.GetPCurve()) solution.StorePCurve(CreatePCurve(solution));
  return solution.HandOutPCurve();
}

// Goes from the simplest form to the most general: a p-line, then a p-circle, then a quintic
// spline through knots.
VekPCurve* VekIntersectionCrvSurCx2::CreatePCurve(const VekCrvSurResultCurve& solution) {
  // Each end is a row (w, u, v), so u and v stand at 1 and 2. The same places are named to
  // CreatePSpline below.
  double first[3], last[3];
  solution.GetFirst(first), solution.GetLast(last);
  if (solution.IsLinear())
    return GetFactory()->CreatePLine(surface_->CreateParam(first[1], first[2]), surface_->CreateParam(last[1], last[2]),
                                     surface_);
  if (VekPCurve* const circle = CreatePCircle(solution)) return circle;
  VekMathSetOfPointsND params(1), points(3), slopes(3), bends(3);
  FillQuintic(solution, params, points, slopes, bends);
  return GetFactory()->CreatePSpline(params, points, slopes, bends, 1, 2, surface_);
}

// A circle that lies in a plane. Null for other curves and surfaces. It may run backwards.
VekPCurve* VekIntersectionCrvSurCx2::CreatePCircle(const VekCrvSurResultCurve& solution) const {
  if (level_ < VekOzmVersionLevel_IntCrvSur_PCircleCreation_Step1 || !baseSurface_->IsATypeOf(VekPlane::kType) ||
      !curve_->HasMathCurve())
    return nullptr;
  const std::unique_ptr<VekMathCurve> form(curve_->CreateMathCurve());
  if (!form || !form->IsATypeOf(VekMathCurve::kCircle)) return nullptr;
  const auto& base = static_cast<const VekPlane&>(*baseSurface_);
  // Both directions need the same scale for a circle to stay one in (u, v). Their signs may
  // differ. With a unit of 0.5, a radius of 10 becomes 5.
  const double unit = std::fabs(base.GetMap(1).unit);
  if (std::fabs(base.GetMap(2).unit) != unit) return nullptr;  // an ellipse in its parameters
  const double radius = static_cast<const VekMathCircle&>(*form).GetRadius() * unit;
  const double from = solution.GetFirstParam(), to = solution.GetLastParam();
  // The share runs from 0 at the start of the stretch to 1 at its end. The point is projected
  // first, since the curve may leave the plane by a little.
  const auto getPlace = [&](double share) {
    VekSurParam place;
    VekMathPlane plane;
    base.GetPlane(plane);
    const VekMathPoint on = curve_->EvalPoint(curve_->CreateParam(from + share * (to - from)));
    baseSurface_->InvertPoint(Projection(on, plane), place);
    return place;
  };
  const VekSurParam start = getPlace(0), middle = getPlace(0.5), end = getPlace(1);
  // Three places fix an arc only while its ends are apart. On a full turn start and end fall
  // together, and the circle is built from centre and radius instead.
  if (curve_->EvalPoint(curve_->CreateParam(from)).DistanceTo(curve_->EvalPoint(curve_->CreateParam(to))) > tolerance_)
    return GetFactory()->CreatePCircle(start, middle, end, surface_);
  // All round, from the place where the curve starts.
  VekSurParam centre = start;
  // Half the turn away lies the opposite point, so the centre is midway: (5, 0) and (-5, 0) give
  // (0, 0).
  centre.SetParam(0.5, 0.5, start, middle);
  const double angle = std::atan2(start.GetParamV() - centre.GetParamV(), start.GetParamU() - centre.GetParamU());
  // The angle rises whichever way the curve runs, which is why GetEdgeCurve may have to swap the
  // ends.
  return GetFactory()->CreatePCircle(radius, centre, angle, angle + Vek2PI, surface_);
}

VekBoolean VekIntersectionCrvSurCx2::GetDataForQuintic(VekMathSetOfPointsND& params, VekMathSetOfPointsND& points,
                                                       VekMathSetOfPointsND& first, VekMathSetOfPointsND& second) {
  const VekCrvSurResultCurve& solution = GetCurrentCurve("GetDataForQuintic");
  // A linear solution is a p-line and has no such rows. The sets are then left untouched.
  if (solution.IsLinear()) return 0;
  if (VekReportIf(!solution.GetPoints())) return 0;
  // This does not ask for the form of the p-curve, so a stretch that GetPCurve returns as a
  // p-circle gets its rows too.
  FillQuintic(solution, params, points, first, second);
  return 1;
}

// Rows over the curve's own parameter, as many as the spline needs to follow the curve.
void VekIntersectionCrvSurCx2::FillQuintic(const VekCrvSurResultCurve& solution, VekMathSetOfPointsND& params,
                                           VekMathSetOfPointsND& points, VekMathSetOfPointsND& first,
                                           VekMathSetOfPointsND& second) {
  const VekLocked<const VekCurve> lock(curve_);
  const VekCrvLimits limits(solution.GetFirstParam(), solution.GetLastParam(), curve_->GetParamReference());
  // The spline keeps references to the curve and the surface, so both must outlive it.
  VekCrvSurSpline spline(*curve_, limits, *baseSurface_, surLimits_, tolerance_);
  // Emptied first, so that a caller may pass sets already used.
  params.Reset(), points.Reset(), first.Reset(), second.Reset();
  for (const VekCrvSurSpline::Knot& knot : spline.Follow(*solution.GetPoints())) {
    const double point[3] = {knot.node.w, knot.node.uv[0], knot.node.uv[1]};
    // Derivatives are taken over w, so w itself has 1 as its first and 0 as its second.
    const double slope[3] = {1, knot.node.slope[0], knot.node.slope[1]}, bend[3] = {0, knot.bend[0], knot.bend[1]};
    params.AddPoint(point), points.AddPoint(point), first.AddPoint(slope), second.AddPoint(bend);
  }
}

VekEdgeCurve* VekIntersectionCrvSurCx2::GetEdgeCurve() {
  const VekCrvSurResultCurve& solution = GetCurrentCurve("GetEdgeCurve");
  VekPCurve* const pcurve = GetPCurve();
  if (VekReportIf(!pcurve)) return nullptr;
  // The computation is deleted on return, so its result has to be fetched before that.
  const std::unique_ptr<VekEdgeCurveComputation> merge(
      VekCreateEdgeCurveComputation(GetFactory(), configuration_.Get(), curve_, pcurve));
  if (!merge) return nullptr;
  const VekCrvParam start = curve_->CreateParam(solution.GetFirstParam()),
                    end = curve_->CreateParam(solution.GetLastParam());
  // These must pair with start and end of the curve. On a full circle both ends lie at one point
  // and the distance tells nothing, so the product of the tangents decides: below zero they run in
  // opposite ways.
  VekCrvParam ends[2] = {pcurve->GetStartLimit(), pcurve->GetEndLimit()};
  // A p-circle may run the other way round.
  if (pcurve->IsATypeOf(VekPCircle::kType) && !solution.IsTransferred() &&
      (curve_->EvalPoint(start).DistanceTo(pcurve->EvalPoint(ends[0])) > tolerance_ ||
       curve_->EvalFirstDeriv(start) * pcurve->EvalFirstDeriv(ends[0]) < 0))
    std::swap(ends[0], ends[1]);
  merge->SetParams(start, end, ends[0], ends[1]);
  merge->SetDegenerated(1);
  merge->Run();
  return merge->GetEdgeCurve();
}
