#pragma once

#include <optional>

#include "VekMathPoint.h"
#include "VekMathVector.h"
#include "VekSurface.h"

// A whole plane, ball, cylinder, cone or ring: where it lies, and which parameter of a surface runs around it.
struct VekSimpleShape {
  enum Kind { Flat, Ball, Cylinder, Cone, Ring } kind = Flat;  // the simplest first
  VekMathPoint origin;                                         // of a cone: its tip
  // The first one leads to where the angle begins, the last one along the axis, into a cone, or along the normal. The
  // others of a plane tell heights along its sides, which may meet at any angle.
  VekMathVector directions[3];
  double radius = 0, majorRadius = 0;  // the former of the pipe of a ring, too
  double sine = 0, cosine = 1;         // of the angle between the axis of a cone and its rulings
  int around = 0;                      // the parameter that runs around the axis

  void SetAxis(const VekMathVector& z);  // of any length; the angle begins where it did, as nearly as may be
  // Of a place: above 0 along the normal of a plane, and outside of the others. That of a cone goes on behind its tip.
  double GetDistance(const VekMathPoint& place) const;
  // Moves all places by a distance along the normal, which leads outwards. False where nothing sound is left.
  bool Grow(double distance);
};

// That of a surface which is exactly such a shape, drawn as it or as a circle that was extruded, or a line that was
// turned. Its parameters run evenly along angles, and along lengths from the origin.
struct VekExactShape : VekSimpleShape {
  VekSurNaturalMap maps[2];

  // Nothing for all others, nor for a ring that crosses itself.
  static std::optional<VekExactShape> Find(const VekSurface& surface);
};
