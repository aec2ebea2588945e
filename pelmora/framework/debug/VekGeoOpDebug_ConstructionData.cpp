/*
 * Draws the data from which curves and surfaces are built, such as knots, control points,
 * tangents, centres and sections. Two dispatchers test the type and pass the object to the
 * function for it. Curves in space are drawn through their factory, while curves on a surface are
 * drawn on that surface by its parameters. A result of 1 means that the data was handled; 0 covers
 * a missing object, factory or surface and types without such data.
 */
#include "VekCartesianPoint.h"
#include "VekCircle.h"
#include "VekCylinder.h"
#include "VekDebugDrawing.h"
#include "VekEdgeCurve.h"
#include "VekGenericFillet.h"
#include "VekGenericRuledSurface.h"
#include "VekKnotVector.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathVector2D.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPNurbs.h"
#include "VekPSpline.h"
#include "VekPointOnCurve.h"
#include "VekPointOnSurface.h"
#include "VekSphere.h"
#include "VekSplineCurve.h"
#include "pelmora/framework/VekGeoUtility.h"

// --- Curves

VekBoolean VekGeoOpDebug::DrawCurveConstructionData(const VekCurve* curve) {
  // Edge curves are followed to the curve they refer to, however deeply they are nested. The cast
  // in the step is valid because the loop is left before it for each curve that is not an edge
  // curve.
  for (; curve; curve = static_cast<const VekEdgeCurve*>(curve)->GetRefCurve()) {
    if (curve->IsATypeOf(VekPCurve::kType))
      return DrawCurveConstructionData_PCurve(static_cast<const VekPCurve*>(curve));
    if (!curve->IsATypeOf(VekEdgeCurve::kType)) break;
  }
  // A chain of edge curves can end in a null reference, which also ends the loop.
  if (!curve) return 0;
  if (curve->IsATypeOf(VekNurbsCurve::kType))
    return DrawCurveConstructionData_Nurbs(static_cast<const VekNurbsCurve*>(curve));
  if (curve->IsATypeOf(VekSplineCurve::kType))
    return DrawCurveConstructionData_Spline(static_cast<const VekSplineCurve*>(curve));
  return 0;
}

VekBoolean VekGeoOpDebug::DrawCurveConstructionData_PCurve(const VekPCurve* pcurve) {
  if (!pcurve) return 0;
  if (pcurve->IsATypeOf(VekPNurbs::kType))
    return DrawCurveConstructionData_PNurbs(static_cast<const VekPNurbs*>(pcurve));
  if (pcurve->IsATypeOf(VekPSpline::kType))
    return DrawCurveConstructionData_PSpline(static_cast<const VekPSpline*>(pcurve));
  if (pcurve->IsATypeOf(VekPCircle::kType))
    return DrawCurveConstructionData_PCircle(static_cast<const VekPCircle*>(pcurve));
  return 0;
}

VekBoolean VekGeoOpDebug::DrawCurveConstructionData_KnotVec(const VekCurve* curve, const VekKnotVector* knots) {
  if (!curve || !knots) return 0;
  // Each knot is taken as a parameter of the curve and drawn there. A vector without knots still
  // gives 1, so callers stop only when the curve or the vector is missing.
  for (int i = 0; i < knots->GetNumberOfKnots(); ++i) DrawPointOnCurve(curve, knots->GetKnots()[i], _Colour_Yellow);
  return 1;
}

VekBoolean VekGeoOpDebug::DrawCurveConstructionData_Nurbs(const VekNurbsCurve* curve) {
  VekGeoFactory* const factory = VekGeoUtility::GetFactory(curve);
  // The knots are drawn as part of this test; without them no control point is drawn either.
  if (!factory || !DrawCurveConstructionData_KnotVec(curve, curve->GetKnotVector())) return 0;
  VekMathPoint former;
  // Control points are numbered from 1. Four of them give four points and three lines between
  // neighbours.
  for (int i = 1; i <= curve->GetNumberOfControlPoints(); ++i) {
    VekMathPoint point;
    curve->GetOneControlPoint(i, point);
    DrawPoint(factory, point, _Colour_Green);
    // The first point has no predecessor, and former is not yet filled.
    if (i > 1) DrawLine(factory, former, point, _Colour_Green);
    former = point;
  }
  return 1;
}

VekBoolean VekGeoOpDebug::DrawCurveConstructionData_PNurbs(const VekPNurbs* pcurve) {
  const VekSurface* const surface = pcurve ? pcurve->GetSurface() : nullptr;
  if (!surface || !DrawCurveConstructionData_KnotVec(pcurve, pcurve->GetKnotVector())) return 0;
  VekSurParam former;
  for (int i = 1; i <= pcurve->GetNumberOfControlPoints(); ++i) {
    VekSurParam point;
    pcurve->GetOneControlPoint(i, point);
    DrawPointOnSurface(surface, point, _Colour_Green);
    // The legs of the polygon are lines in the parameters of the surface, so they lie on it
    // instead of cutting through space.
    if (i > 1) DrawPLine(surface, former, point, _Colour_Green);
    former = point;
  }
  return 1;
}

VekBoolean VekGeoOpDebug::DrawCurveConstructionData_Spline(const VekSplineCurve* curve) {
  VekGeoFactory* const factory = VekGeoUtility::GetFactory(curve);
  if (!factory) return 0;
  // The points of the spline are numbered from 1 as well, and the tangent with the same number
  // belongs to the point.
  for (int i = 1; i <= curve->GetNumberOfPoints(); ++i) {
    VekMathPoint point;
    VekMathVector tangent;
    curve->GetOnePoint(i, point);
    curve->GetOneTangent(i, tangent);
    DrawPoint(factory, point, _Colour_Green);
    DrawLine(factory, point, tangent, 0, _Colour_Magenta);
  }
  return 1;
}

VekBoolean VekGeoOpDebug::DrawCurveConstructionData_PSpline(const VekPSpline* pcurve) {
  const VekSurface* const surface = pcurve ? pcurve->GetSurface() : nullptr;
  // The factory is only tested here; the drawing itself goes through the surface.
  if (!surface || !VekGeoUtility::GetFactory(pcurve)) return 0;
  for (int i = 1; i <= pcurve->GetNumberOfPoints(); ++i) {
    VekSurParam point;
    VekMathVector2D tangent;
    pcurve->GetOnePoint(i, point);
    pcurve->GetOneTangent(i, tangent);
    // The label hangs on the drawn point, so a point that could not be drawn gets none. Its number
    // is the one that GetOnePoint takes.
    if (const VekPoint* const drawn = DrawPointOnSurface(surface, point, _Colour_Green))
      CreateLabel("GEOM", StringFromInt(i), drawn);
    DrawTangent(surface, point, tangent, _Colour_Magenta);
  }
  return 1;
}

VekBoolean VekGeoOpDebug::DrawCurveConstructionData_PCircle(const VekPCircle* pcurve) {
  const VekSurface* const surface = pcurve ? pcurve->GetSurface() : nullptr;
  if (!surface || !VekGeoUtility::GetFactory(pcurve)) return 0;
  VekSurParam centre, start;
  pcurve->GetCenter(centre);
  // The point at parameter 0 marks where the circle starts, and the line from the centre to it
  // shows the radius.
  pcurve->GetSurParam(pcurve->CreateParam(0), start);
  DrawPointOnSurface(surface, centre, _Colour_Blue);
  DrawPointOnSurface(surface, start, _Colour_Blue);
  DrawPLine(surface, centre, start, _Colour_Blue);
  return 1;
}

VekBoolean VekGeoOpDebug::DrawCurveConstructionData_Circle(const VekCircle* curve) {
  VekGeoFactory* const factory = VekGeoUtility::GetFactory(curve);
  if (!factory) return 0;
  VekMathPoint centre;
  curve->GetCenter(centre);
  DrawPoint(factory, centre, _Colour_Green);
  return 1;
}

// --- Surfaces

namespace {

// The axes of a canonical surface, each from its origin to the radius.
void DrawAxes(VekGeoFactory* factory, const VekCanonicalSurface* surface, double radius, const double* heights) {
  // A local copy, because the origin taken from it may be a reference into it and is used down to
  // the last line.
  const VekMathAxis axis = surface->GetAxis();
  const VekMathPoint& origin = axis.GetOrigin();
  const int* const colour = VekGeoOpDebug::_Colour_Green;
  VekGeoOpDebug::DrawPoint(factory, origin, colour);
  const VekMathVector third = axis.GetThirdDirection();
  // With heights the third axis spans the extent of the surface and need not touch the origin:
  // heights 5 and 20 give a line that begins 5 above it. Without heights it is as long as the
  // other two.
  if (heights) VekGeoOpDebug::DrawLine(factory, origin + heights[0] * third, origin + heights[1] * third, colour);
  VekGeoOpDebug::DrawLine(factory, origin, origin + radius * axis.GetFirstDirection(), colour);
  VekGeoOpDebug::DrawLine(factory, origin, origin + radius * axis.GetSecondDirection(), colour);
  if (!heights) VekGeoOpDebug::DrawLine(factory, origin, origin + radius * third, colour);
}

// The rows of a surface made of sections, and the curves through them: one for each three columns. The last of three
// is the line of centres.
template <class T>
void DrawSections(VekGeoFactory* factory, const T* surface, int dimension, int curves) {
  // A row holds the coordinates of one section side by side, so dimension must be at least 3 *
  // curves. The derivatives have the same layout as the points.
  VekMathSetOfPointsND params(1), points(dimension), d1(dimension), d2(dimension);
  surface->GetConstructionData(params, points, d1, d2);
  const auto colourOf = [](int k) { return k < 2 ? VekGeoOpDebug::_Colour_Green : VekGeoOpDebug::_Colour_Red; };
  const VekMathSetOfPointsND& rows = points;
  // Curve k takes three columns from 3 * k on: for k = 1 these are 3, 4 and 5.
  for (int i = 0; i < rows.GetNumberOfPoints(); ++i)
    for (int k = 0; k < curves; ++k) VekGeoOpDebug::DrawPoint(factory, VekMathPoint(rows[i] + 3 * k), colourOf(k));
  // One spline runs through the same three columns of all rows, with the shared parameters and the
  // derivatives of these columns.
  for (int k = 0; k < curves; ++k)
    VekGeoOpDebug::ShowAndExplicit(factory->CreateSpline(params, points, d1, d2, 3 * k, 3 * k + 1, 3 * k + 2),
                                   colourOf(k));
}

}  // namespace

VekBoolean VekGeoOpDebug::DrawSurfaceConstructionData(const VekSurface* surface) {
  VekGeoFactory* const factory = VekGeoUtility::GetFactory(surface);
  if (!factory) return 0;
  // The type is tested on the basic surface, while the factory comes from the surface that was
  // given.
  const VekSurface* const base = surface->GetBasicSurface();
  if (base->IsATypeOf(VekNurbsSurface::kType))
    return DrawSurfaceConstructionData_Nurbs(static_cast<const VekNurbsSurface*>(base));
  if (base->IsATypeOf(VekGenericFillet::kType))
    return DrawSurfaceConstructionData_Fillet(static_cast<const VekGenericFillet*>(base));
  if (base->IsATypeOf(VekGenericRuledSurface::kType))
    return DrawSurfaceConstructionData_Ruled(static_cast<const VekGenericRuledSurface*>(base));
  if (base->IsATypeOf(VekSphere::kType)) {
    const auto* sphere = static_cast<const VekSphere*>(base);
    // A sphere has no heights, and null makes the third axis one radius long.
    DrawAxes(factory, sphere, sphere->GetRadius(), nullptr);
  } else if (base->IsATypeOf(VekCylinder::kType)) {
    const auto* cylinder = static_cast<const VekCylinder*>(base);
    double heights[2];
    cylinder->GetHeights(heights[0], heights[1]);
    DrawAxes(factory, cylinder, cylinder->GetRadius(), heights);
  }
  return 0;  // these are drawn, but have no data of construction
}

VekBoolean VekGeoOpDebug::DrawSurfaceConstructionData_Nurbs(const VekNurbsSurface* surface) {
  VekGeoFactory* const factory = VekGeoUtility::GetFactory(surface);
  if (!factory) return 0;
  const int nu = surface->GetNumberOfCPsU(), nv = surface->GetNumberOfCPsV();
  // Both indices count from 1, as GetOneControlPoint expects.
  const auto at = [&](int i, int j) {
    VekMathPoint point;
    surface->GetOneControlPoint(i, j, point);
    return point;
  };
  for (int i = 1; i <= nu; ++i)
    for (int j = 1; j <= nv; ++j) DrawPoint(factory, at(i, j), _Colour_Green);
  // The net has (nu - 1) * nv lines in one direction and (nv - 1) * nu in the other: 3 by 2
  // control points give 4 and 3 lines.
  for (int i = 1; i < nu; ++i)
    for (int j = 1; j <= nv; ++j) DrawLine(factory, at(i, j), at(i + 1, j), _Colour_Green);
  for (int j = 1; j < nv; ++j)
    for (int i = 1; i <= nu; ++i) DrawLine(factory, at(i, j), at(i, j + 1), _Colour_Green);
  return 1;
}

VekBoolean VekGeoOpDebug::DrawSurfaceConstructionData_Ruled(const VekGenericRuledSurface* surface) {
  VekGeoFactory* const factory = VekGeoUtility::GetFactory(surface);
  // Six columns hold two points for each section, so two curves are drawn, both in green.
  if (factory) DrawSections(factory, surface, 6, 2);
  return factory != nullptr;
}

VekBoolean VekGeoOpDebug::DrawSurfaceConstructionData_Fillet(const VekGenericFillet* surface) {
  VekGeoFactory* const factory = VekGeoUtility::GetFactory(surface);
  // Three points take the columns 0 to 8 of the ten. The last column is fetched with the others
  // but not drawn.
  if (factory) DrawSections(factory, surface, 10, 3);
  return factory != nullptr;
}
