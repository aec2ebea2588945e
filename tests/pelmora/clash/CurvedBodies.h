/*
 * Makes closed outlines of lines, arcs, ellipses and free curves, and turns a body made from them
 * into a polygon. MakeLoop lists its curves head to tail, as MakeBody needs them, and Sample walks
 * the edges in that order, so that curved bodies can be handled as polygons.
 */
#pragma once

#include <cmath>
#include <numbers>

#include "ClashBodies.h"
#include "MakeKnots.h"
#include "VekEdge.h"
#include "VekMathTransformation2D.h"
#include "VekPCircle.h"
#include "VekPEllipse.h"
#include "VekPNurbs.h"

inline constexpr double kPi = std::numbers::pi;

// Outlines around the origin of a plane, about as large as `size`.
struct CurvedBodies : ClashBodies {
  VekSurParam On(VekPlane* on, double u, double v) { return on->CreateParam(u, v); }
  VekPCurve* Line(VekPlane* on, double u0, double v0, double u1, double v1) {
    return factory->CreatePLine(On(on, u0, v0), On(on, u1, v1), on);
  }
  std::vector<VekPCurve*> MakeLoop(int kind, double size, VekPlane* on) {
    const VekSurParam centre = On(on, 0, 0);
    if (kind == 0) return {factory->CreatePCircle(size, centre, on)};
    if (kind == 1) {  // a slot
      // With a size of 30, w is 10 and h is 20: the slot reaches 30 along u and 10 along v.
      const double w = size / 3, h = size - w;
      return {Line(on, -h, -w, h, -w), factory->CreatePCircle(w, On(on, h, 0), -kPi / 2, kPi / 2, on),
              Line(on, h, w, -h, w), factory->CreatePCircle(w, On(on, -h, 0), kPi / 2, 3 * kPi / 2, on)};
    }
    // The arc spans 4 radians, more than half a turn, so the outline has an inward corner at the
    // centre.
    if (kind == 2)  // a cake without a piece
      return {Line(on, 0, 0, size, 0), factory->CreatePCircle(size, centre, 0, 4, on),
              Line(on, size * std::cos(4), size * std::sin(4), 0, 0)};
    if (kind == 3) return {factory->CreatePEllipse(size, size / 2, 0.3, centre, 0, 2 * kPi, on)};
    // Two free curves whose knots run from 0 to 1.
    const double s = size, upper[] = {s, 0, s, s, 0, s / 4, -s, s * 1.2, -s, 0};
    // Starts where the upper curve ends and returns to its start, which closes the loop. Five
    // poles fit degree 3 with one inner knot.
    const double lower[] = {-s, 0, -s / 2, -s, 0, s / 3, s / 2, -s, s, 0};
    return {factory->CreatePNurbs(MakeKnots(3, {0, 0.5, 1}), 0, upper, nullptr, on),
            factory->CreatePNurbs(MakeKnots(3, {0, 0.3, 1}), 0, lower, nullptr, on)};
  }
};

// 150 sides for a curve.
inline Polygon Sample(const VekBody* body, const VekMathTransformation2D& placement) {
  Polygon fine;
  const VekDomain* const wire = body->GetDomain(1);
  for (int i = 1; i <= wire->GetNumberOfCells(); ++i) {
    const auto* edge = static_cast<const VekEdge*>(wire->GetCell(i));
    const auto* curve = static_cast<const VekPCurve*>(edge->GetCurve());
    VekCrvParam start, end;
    edge->GetParams(start, end);
    // A line needs only its start, as its end is the start of the next edge. On a circle of radius
    // 30, 150 sides stay within about 0.007 of the curve.
    const int n = curve->IsATypeOf(VekPLine::kType) ? 1 : 150;
    for (int k = 0; k < n; ++k) {
      VekSurParam uv;
      curve->GetSurParam(curve->CreateParam(start.GetParam() + k * (end - start) / n), uv);
      // The placement moves the point within the parameters of the surface, before the surface
      // maps it to space.
      const VekMathPoint2D placed = placement * VekMathPoint2D(uv.GetParamU(), uv.GetParamV());
      const VekMathPoint p = curve->GetSurface()->EvalPoint(curve->GetSurface()->CreateParam(placed[0], placed[1]));
      fine.emplace_back(p[0], p[1]);
    }
  }
  return fine;
}
