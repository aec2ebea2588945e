#pragma once

#include "Questions.h"
#include "VekMathVector.h"

class VekEdgeCurve;

// Shapes that surely meet a given one: two shapes of a round meet by chance only.

// A place of a surface inside its limits. In every other round it has whole numbers, where surfaces have them.
struct Foothold {
  Foothold(const Round& round, const VekSurface& surface);

  VekSurParam at;
  VekMathPoint place;
  VekMathVector along, normal;  // of length 1; the first one is a tangent
};

VekCurve* MakeLineThrough(const Round& round, const VekSurface& surface);  // through that place, at an angle
VekCurve* MakeTangent(const Round& round, const VekSurface& surface);      // there
VekCurve* MakeIsoCurve(const Round& round, const VekSurface& surface);     // through that place
VekPlane* MakePlaneThrough(const Round& round, const VekSurface& surface);
VekPlane* MakeTouchingPlane(const Round& round, const VekSurface& surface);

// A copy of the curve or surface, moved by the vector.
VekCurve* MakeCopy(const Round& round, const VekCurve* curve, const VekMathVector& by);
VekSurface* MakeCopy(const Round& round, const VekSurface* surface, const VekMathVector& by);

// A straight line in the parameters of a surface, through most of it.
VekPCurve* MakeLineOn(const Round& round, VekSurface* surface);
// The edge of two faces along that line. The second face has a gap to the first one everywhere, which is larger than
// the resolution in every other round.
VekEdgeCurve* MakeEdge(const Round& round, VekSurface* surface);
