/*
 * Finds the largest magnitude met in computations on a curve or surface, as a scale for numerical
 * errors. Both scales start from that of the tolerance object and can only grow, by radii,
 * centres, knots, parameter widths or control points, according to the type. The level of the
 * configuration decides how much is looked at, and edge curves and representations are followed to
 * the geometry behind them. A last function tells helices from other curves.
 */
#include "pelmora/framework/VekGeoTools.h"

#include <algorithm>
#include <cmath>

#include "VekCircle.h"
#include "VekCylinder.h"
#include "VekFollowEdgeCurves.h"
#include "VekGeoFactory.h"
#include "VekHelix.h"
#include "VekKnotVector.h"
#include "VekMathAxis.h"
#include "VekNurbsCurve.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPNurbs.h"
#include "VekPSpline.h"
#include "VekPointOnEdgeCurve.h"
#include "VekProcCurve.h"
#include "VekReportIf.h"
#include "VekSoftwareConfiguration.h"
#include "VekSplineCurve.h"
#include "VekSurface.h"
#include "VekTabulatedCylinder.h"
#include "VekTolerance.h"
#include "VekToleranceOf.h"
#include "pelmora/framework/ComputeCurveErrorScale.h"
#include "pelmora/framework/VekGetMaxParamMagnitude.h"

namespace {

void Enlarge(double& scale, double value) { scale = std::max(scale, std::fabs(value)); }

void Enlarge(double& scale, const VekMathPoint& point) {
  for (int i = 0; i < 3; ++i) Enlarge(scale, point[i]);
}

// False, after a null fault, for a vector without knots.
bool EnlargeByKnots(double& scale, const VekKnotVector* knots) {
  // Geometry without a knot vector is no failure and leaves the scale as it is.
  if (!knots) return true;
  if (VekReportIf(knots->GetNumberOfKnots() < 1)) return false;
  // Knots do not decrease, so the largest magnitude stands at one of the two ends.
  Enlarge(scale, knots->GetKnots()[0]);
  Enlarge(scale, knots->GetKnots()[knots->GetNumberOfKnots() - 1]);
  return true;
}

// The nodes of a p-spline, or the control points of a p-NURBS, that belong to the arcs from `first` to `last`.
template <class T>
void EnlargeByPoints(double& scale, const T* pcurve, int count, int first, int last,
                     void (T::*getPoint)(int, VekSurParam&) const) {
  // Points count from 1, arcs from the low arc of the curve: if that is 0, the offset is 1 and arc
  // 0 leads to point 1. The range is then clipped to the points that exist.
  const int offset = 1 - pcurve->GetMaxLimits().GetLow().GetArc();
  for (int i = std::max(first + offset, 1); i <= std::min(last + offset, count); ++i) {
    VekSurParam point;
    (pcurve->*getPoint)(i, point);
    Enlarge(scale, point.GetParamU());
    Enlarge(scale, point.GetParamV());
  }
}

}  // namespace

double VekGeoTools::ComputeNumericalErrorScale(VekSoftwareConfiguration* configuration, const VekCurve* curve,
                                               double w1, double w2) {
  const short level = GetOzmLevel(configuration, "VekGeoTools::ComputeNumericalErrorScale");
  // Mode 0 looks at circles and NURBS curves, 1 adds splines, and 2 adds the points of p-splines
  // and p-NURBS.
  return ComputeCurveErrorScale(curve, w1, w2,
                                level >= VekOzmVersionLevel_IntersectionCrvSur_PCrv_ErrScale ? 2
                                : level >= VekOzmVersionLevel_IntersectionCrvSur_Reliability ? 1
                                                                                             : 0);
}

double ComputeCurveErrorScale(const VekCurve* curve, double low, double high, int mode) {
  if (VekReportIf(!curve)) return 0;
  double scale = curve->GetToleranceObject().Scale();
  const int first = curve->CreateParam(low).GetArc(), last = curve->CreateParam(high).GetArc();
  if (curve->IsATypeOf(VekCircle::kType)) {
    const auto* circle = static_cast<const VekCircle*>(curve);
    VekMathPoint centre;
    circle->GetCenter(centre);
    Enlarge(scale, circle->GetRadius());
    Enlarge(scale, centre);
  } else if (curve->IsATypeOf(VekNurbsCurve::kType) || (mode > 0 && curve->IsATypeOf(VekSplineCurve::kType))) {
    VekCrvLimits limits;
    for (int arc = first; arc <= last; ++arc) {
      curve->GetArcLimits(arc, limits);
      // Half the width of an arc is the reach of a parameter measured from its middle: an arc from
      // 10 to 50 gives 20.
      if (!limits.IsEmpty()) Enlarge(scale, 0.5 * (limits.GetHighParam() - limits.GetLowParam()));
    }
  }
  if (mode < 2) return scale;
  // The types above are tested on the curve as given, but p-curves are also looked for behind edge
  // curves. A null here keeps the scale found so far.
  const VekCurve* const real = VekFollowEdgeCurves(curve);
  if (real && real->IsATypeOf(VekPSpline::kType)) {
    const auto* pcurve = static_cast<const VekPSpline*>(real);
    EnlargeByPoints(scale, pcurve, pcurve->GetNumberOfPoints(), first, last, &VekPSpline::GetOnePoint);
  } else if (real && real->IsATypeOf(VekPNurbs::kType)) {
    const auto* pcurve = static_cast<const VekPNurbs*>(real);
    EnlargeByPoints(scale, pcurve, pcurve->GetNumberOfControlPoints(), first, last, &VekPNurbs::GetOneControlPoint);
  }
  return scale;
}

double VekGeoTools::ComputeNumericalErrorScale(VekSoftwareConfiguration* configuration, const VekSurface* surface,
                                               const VekSurLimits& limits) {
  return VekGetMaxParamMagnitude(surface, limits,
                                 GetOzmLevel(configuration, "VekGeoTools::ComputeNumericalErrorScale") >=
                                     VekOzmVersionLevel_IntersectionCrvSur_ErrScale);
}

double VekGetMaxParamMagnitude(const VekSurface* surface, const VekSurLimits& limits, int depth) {
  // The depth acts as a switch: anything but 0 looks behind the surface and its profile, and it
  // passes unchanged to the support of a p-curve.
  const bool looksBehind = depth != 0;
  if (surface && looksBehind) surface = surface->GetRepresentation();
  // Failures give 0 instead of the scale reached so far.
  const auto fail = [] {
    VekOzmnull();
    return 0.0;
  };
  if (!surface) return fail();
  double scale = surface->GetToleranceObject().Scale();
  if (surface->IsATypeOf(VekTabulatedCylinder::kType)) {
    const VekCurve* profile = VekFollowEdgeCurves(static_cast<const VekTabulatedCylinder*>(surface)->GetProfile());
    if (!profile) return fail();
    if (!EnlargeByKnots(scale, profile->GetKnotVector())) return 0;
    if (looksBehind && profile->IsATypeOf(VekProcCurve::kType)) {
      profile = VekFollowEdgeCurves(static_cast<const VekProcCurve*>(profile)->GetUnderlyingCurve());
      if (!profile) return fail();
    }
    if (profile->IsATypeOf(VekPCurve::kType)) {
      // The coordinates of a p-curve are parameters of its support, so the knots of the support
      // show how large they can get.
      const VekSurface* const support = static_cast<const VekPCurve*>(profile)->GetSurface();
      if (!support) return fail();
      if (!EnlargeByKnots(scale, support->GetKnotVectorU()) || !EnlargeByKnots(scale, support->GetKnotVectorV()))
        return 0;
      // A failure in the support yields 0, which leaves the scale unchanged and does not fail the
      // outer call.
      if (looksBehind) Enlarge(scale, VekGetMaxParamMagnitude(support, limits, depth));
    }
  }
  if (looksBehind && surface->IsATypeOf(VekCylinder::kType)) {
    const auto* cylinder = static_cast<const VekCylinder*>(surface);
    const VekMathAxis axis = cylinder->GetAxis();
    Enlarge(scale, cylinder->GetRadius());
    Enlarge(scale, axis.GetOrigin());
  }
  return scale;
}

VekBoolean VekGeoTools::IsComplexCurve(const VekCurve* curve) {
  // Comes before the test of the type, so that a helix behind an edge curve counts as well.
  curve = VekFollowEdgeCurves(curve);
  if (VekReportIf(!curve)) return 0;
  return curve->IsATypeOf(VekHelix::kType) != 0;
}
