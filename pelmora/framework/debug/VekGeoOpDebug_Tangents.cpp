/*
 * Draws tangents, normals, derivatives, arrows and limits as lines, to make the local behaviour of
 * surfaces and curves visible. Each drawing method gets the factory from its geometry, evaluates
 * position and derivatives at a parameter, and passes them to DrawLine; without a factory nothing
 * is drawn. Overloads that take plain numbers build the parameter object and forward to the one
 * that does the work. The value returned, where there is one, is the evaluated vector or the
 * created object.
 */
#include <cmath>

#include "VekConic.h"
#include "VekDebugDrawing.h"
#include "VekLine.h"
#include "VekMathDirection.h"
#include "VekMathVector2D.h"
#include "VekPCurve.h"
#include "VekPLine.h"
#include "VekPointOnCurve.h"
#include "VekPointOnSurface.h"
#include "VekSurface.h"
#include "pelmora/framework/VekGeoUtility.h"

// --- On surfaces

VekLine* VekGeoOpDebug::DrawTangent(const VekSurface* surface, const VekSurParam& param,
                                    const VekMathVector2D& direction, const int* colour) {
  VekGeoFactory* const factory = VekGeoUtility::GetFactory(surface);
  if (!factory) return nullptr;
  VekMathVector su, sv;
  surface->EvalFirstDeriv(param, su, sv);
  const double least = VekLeastDrawnSpeed(factory);
  // Both derivatives must be long enough, even when the direction uses just one of them. At a
  // pole, where one of them shrinks to zero, no tangent is drawn.
  if (su.Norm() < least || sv.Norm() < least) return nullptr;
  // The direction is given in the parameter plane and carried into space by the derivatives: (1,
  // 0) draws su, and (1, 2) draws su + 2 sv. It isn't normalised, so its length shows in the
  // vector.
  return DrawLine(factory, surface->EvalPoint(param), direction[0] * su + direction[1] * sv, 0, colour);
}

VekLine* VekGeoOpDebug::DrawTangent(const VekSurface* surface, double u, double v, double du, double dv,
                                    const int* colour) {
  // The surface is tested here because it is needed to create the parameter, before the other
  // overload can look for a factory.
  return surface ? DrawTangent(surface, surface->CreateParam(u, v), VekMathVector2D(du, dv), colour) : nullptr;
}

VekMathDirection VekGeoOpDebug::DrawPointAndTangentOnSurface(const VekSurface* surface, double u, double v, double du,
                                                             double dv, const int* colours) {
  DrawPointOnSurface(surface, u, v, colours);
  // If colours are given, there must be six numbers: the first three are for the point, the next
  // three for the tangent.
  const VekLine* const line = DrawTangent(surface, u, v, du, dv, colours ? colours + 3 : nullptr);
  // The direction is read back from the line that was drawn. When no line was made, the caller
  // gets a default direction and no other sign of the failure.
  return line ? VekMathDirection(line->EvalFirstDeriv(line->GetStartLimit())) : VekMathDirection();
}

// Both arrays hold the pair for the first surface and then the pair for the second. The two
// surfaces share one set of six colour numbers.
void VekGeoOpDebug::DrawPointAndTangentOnSurfaces(const VekSurface* surface1, const VekSurface* surface2,
                                                  const double uv[4], const double duv[4], const int* colours) {
  DrawPointAndTangentOnSurface(surface1, uv[0], uv[1], duv[0], duv[1], colours);
  DrawPointAndTangentOnSurface(surface2, uv[2], uv[3], duv[2], duv[3], colours);
}

VekMathVector VekGeoOpDebug::DrawPointAndNormalOnSurface(const VekSurface* surface, double u, double v,
                                                         const int* colour) {
  VekGeoFactory* const factory = VekGeoUtility::GetFactory(surface);
  if (!factory) return VekMathDirection();
  const VekSurParam param = surface->CreateParam(u, v);
  VekMathVector normal;
  surface->EvalNormal(param, normal);
  DrawPointOnSurface(surface, param, colour);
  DrawLine(factory, surface->EvalPoint(param), normal, 0, colour);
  return normal;
}

VekMathVector VekGeoOpDebug::DrawPointAndDerivOnSurface(const VekSurface* surface, double u, double v,
                                                        VekIsoParameter along, const int* colour) {
  VekGeoFactory* const factory = VekGeoUtility::GetFactory(surface);
  // Here 1 stands for the derivative in u and 2 for the one in v. Other values are refused,
  // because along - 1 is the index into an array of two.
  if (!factory || (along != 1 && along != 2)) return VekMathDirection();
  const VekSurParam param = surface->CreateParam(u, v);
  VekMathVector derivatives[2];
  surface->EvalFirstDeriv(param, derivatives[0], derivatives[1]);
  DrawPointOnSurface(surface, param, colour);
  // The derivative is drawn and returned as evaluated, so its length tells the speed of the
  // surface in that direction.
  DrawLine(factory, surface->EvalPoint(param), derivatives[along - 1], 0, colour);
  return derivatives[along - 1];
}

// --- On curves

VekPointOnCurve* VekGeoOpDebug::DrawPointAndTangentOnCurve(const VekCurve* curve, const VekCrvParam& param,
                                                           VekBoolean forward, const int* colour) {
  VekGeoFactory* const factory = VekGeoUtility::GetFactory(curve);
  if (!factory) return nullptr;
  VekPointOnCurve* const point = DrawPointOnCurve(curve, param, colour);
  const VekMathVector tangent = curve->EvalFirstDeriv(param);
  // Turning the vector round affects the drawing alone; the curve and the point keep their
  // orientation. The line isn't handed back, only the point is.
  DrawLine(factory, curve->EvalPoint(param), forward ? tangent : -tangent, 0, colour);
  return point;
}

VekPointOnCurve* VekGeoOpDebug::DrawPointAndTangentOnCurve(const VekCurve* curve, const VekCrvParam& param,
                                                           const int* colour) {
  // The 1 stands for forward, so a call without the flag draws the tangent in the direction of
  // growing parameter.
  return DrawPointAndTangentOnCurve(curve, param, 1, colour);
}

VekPointOnCurve* VekGeoOpDebug::DrawPointAndTangentOnCurve(const VekCurve* curve, double param, VekBoolean forward,
                                                           const int* colour) {
  return curve ? DrawPointAndTangentOnCurve(curve, curve->CreateParam(param), forward, colour) : nullptr;
}

VekPointOnCurve* VekGeoOpDebug::DrawPointAndTangentOnCurve(const VekCurve* curve, double param, const int* colour) {
  return DrawPointAndTangentOnCurve(curve, param, 1, colour);
}

VekPointOnCurve* VekGeoOpDebug::DrawPointAndTangentOnPCurve(const VekPCurve* pcurve, const VekCrvParam& param,
                                                            VekBoolean forward, const int* colour) {
  // The PCurve overloads add no work of their own; they let a caller name the narrower type and
  // share the drawing of the general curve.
  return DrawPointAndTangentOnCurve(pcurve, param, forward, colour);
}

VekPointOnCurve* VekGeoOpDebug::DrawPointAndTangentOnPCurve(const VekPCurve* pcurve, const VekCrvParam& param,
                                                            const int* colour) {
  return DrawPointAndTangentOnCurve(pcurve, param, 1, colour);
}

VekPointOnCurve* VekGeoOpDebug::DrawPointAndTangentOnPCurve(const VekPCurve* pcurve, double param, VekBoolean forward,
                                                            const int* colour) {
  return DrawPointAndTangentOnCurve(pcurve, param, forward, colour);
}

VekPointOnCurve* VekGeoOpDebug::DrawPointAndTangentOnPCurve(const VekPCurve* pcurve, double param, const int* colour) {
  return DrawPointAndTangentOnCurve(pcurve, param, 1, colour);
}

void VekGeoOpDebug::DrawCurveData(const VekCurve* curve, const VekCrvParam& param, const int* colour) {
  VekGeoFactory* const factory = VekGeoUtility::GetFactory(curve);
  if (!factory) return;
  const VekMathPoint point = curve->EvalPoint(param);
  const VekMathVector tangent = curve->EvalFirstDeriv(param);
  DrawPoint(factory, point, colour);
  DrawLine(factory, point, tangent, 1, colour);
  VekMathVector normal;
  // The third line needs a normal, and only two kinds of curve supply one: a conic has that of its
  // plane, and a curve on a surface takes the surface normal at the same place. For other curves
  // the method stops after point and tangent.
  if (curve->IsATypeOf(VekConic::kType)) {
    static_cast<const VekConic*>(curve)->GetNormal(normal);
  } else if (curve->IsATypeOf(VekPCurve::kType)) {
    const auto* pcurve = static_cast<const VekPCurve*>(curve);
    const VekSurParam place = pcurve->GetSurParam(param);
    pcurve->GetSurface()->EvalNormal(place, normal);
  } else {
    return;
  }
  // The cross product is perpendicular to both vectors, so for a conic this line lies in the plane
  // of the curve, at a right angle to the tangent.
  DrawLine(factory, point, normal ^ tangent, 1, colour);
}

void VekGeoOpDebug::DrawArrowOnPCurve(const VekPCurve* pcurve, VekBoolean atStart, const int* colour) {
  VekGeoFactory* const factory = VekGeoUtility::GetFactory(pcurve);
  if (!factory) return;
  const VekCrvLimits limits = pcurve->GetLimits();
  const VekCrvParam& place = atStart ? limits.GetLow() : limits.GetHigh();
  // This is a length in the curve's parameter, not a distance in space, and the arrow is sized
  // from it.
  const double range = std::fabs(limits.GetHighParam() - limits.GetLowParam());
  const VekMathPoint foot = pcurve->EvalPoint(place);
  const VekMathVector tangent = pcurve->EvalFirstDeriv(place);
  const double least = VekLeastDrawnSpeed(factory), speed = tangent.Norm();
  // Must come before the division by speed below. A range within the tolerance would give an arrow
  // too short to see.
  if (speed <= least || range <= factory->GetToleranceObject().Epsg()) return;
  // Dividing by the speed makes the length independent of the parametrisation. With a range of 20,
  // the shaft is 2 long. It follows the tangent at either end, so at the high end it points beyond
  // the curve.
  const VekMathVector shaft = tangent * (0.1 * range / speed);
  const VekMathPoint tip = foot + shaft;
  DrawLine(factory, foot, tip, colour);

  const VekSurParam onSurface = pcurve->GetSurParam(place);
  VekMathVector normal;
  // Without a normal there is no side direction for the barbs, and the bare shaft stays as the
  // result.
  if (!pcurve->GetSurface()->EvalNormal(onSurface, normal)) return;
  // The direction has unit length, so a range of 20 puts the barbs 0.1 to each side. They start at
  // nine tenths of the shaft and meet at the tip, which gives a slim head lying along the surface.
  const VekMathVector barb = 0.005 * range * VekMathDirection(tangent ^ normal);
  DrawLine(factory, foot + 0.9 * shaft + barb, tip, colour);
  DrawLine(factory, foot + 0.9 * shaft - barb, tip, colour);
}

// --- Limits and boxes

void VekGeoOpDebug::DrawCurveLimits(const VekCurve* curve, const VekCrvLimits& limits, const int* colour) {
  VekGeoFactory* const factory = VekGeoUtility::GetFactory(curve);
  // Only a curve on a surface is marked, as the surface normal is needed to find the direction
  // across it.
  if (!factory || !curve->IsATypeOf(VekPCurve::kType)) return;
  const auto* pcurve = static_cast<const VekPCurve*>(curve);
  for (const VekCrvParam& end : {limits.GetLow(), limits.GetHigh()}) {
    const VekSurParam place = pcurve->GetSurParam(end);
    VekMathVector normal;
    pcurve->GetSurface()->EvalNormal(place, normal);
    const VekMathDirection across(normal ^ pcurve->EvalFirstDeriv(end));
    // The mark's length is a fixed multiple of the factory's resolution, so it doesn't grow with
    // the curve.
    DrawLine(factory, pcurve->EvalPoint(end), kVekDrawnResolutions * factory->GetResolution(0) * across, 2, colour);
  }
}

void VekGeoOpDebug::DrawSurfaceLimits(const VekSurface* surface, const VekSurLimits& limits, const int* colour) {
  if (!VekGeoUtility::GetFactory(surface)) return;
  double u0, v0, u1, v1;
  limits.GetExtremities(u0, v0, u1, v1);
  // The corners run round the rectangle so that each side joins neighbours: side 0 keeps u at u0
  // and is named Umin, side 1 keeps v at v1 and is named Vmax. The names below depend on this
  // order, and the remainder in the loop closes the last side back to corner 0.
  const VekSurParam corners[] = {surface->CreateParam(u0, v0), surface->CreateParam(u0, v1),
                                 surface->CreateParam(u1, v1), surface->CreateParam(u1, v0)};
  static const char* const names[] = {"Umin", "Vmax", "Umax", "Vmin"};
  for (int i = 0; i < 4; ++i)
    if (const VekPLine* const border = DrawPLine(surface, corners[i], corners[(i + 1) % 4], colour))
      CreateLabel("DEBUG", names[i], static_cast<const VekCurve*>(border), _Colour_Yellow);
}
