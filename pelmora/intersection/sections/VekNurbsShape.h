#pragma once

#include <memory>

#include "VekMathPoint.h"
#include "VekMathVector.h"
#include "VekParameterLaw.h"

class VekSurface;

// The plane, cylinder, cone, ball or ring that a NURBS surface is, as most of those are that were imported. Its control
// points may have been rounded: all of it keeps within a fifth of the resolution of the shape, and its parameters run
// along the angles and lengths of that.
struct VekNurbsShape {
  enum Kind { Flat, Cylinder, Cone, Ball, Ring } kind = Flat;
  VekMathPoint origin;  // of a cone: its tip
  // The last one along the axis, into a cone, or the normal. The others of a plane tell heights along its sides, which
  // may meet at any angle.
  VekMathVector directions[3];
  double radius = 0, majorRadius = 0, sine = 0, cosine = 1;
  int around = 0;  // the parameter that runs around the axis
  VekParameterLaw laws[2];

  // Null for all others.
  static std::shared_ptr<const VekNurbsShape> Find(const VekSurface& basic, double resolution);
};
