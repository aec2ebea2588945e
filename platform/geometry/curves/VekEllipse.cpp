/*
 * Builds ellipses on the conic base from a centre, two directions and two radii, and registers the
 * function that restores them from a record.
 */
#include "VekEllipse.h"

#include "VekGeometryKind.h"
#include "VekGeometryReader.h"

VekEllipse::VekEllipse(VekGeoFactory* holder, const VekMathPoint& center, const VekMathVector& first,
                       const VekMathVector& second, double a, double b, double start, double end)
    : VekConic(holder, center, first, second, VekConicShape(VekConicShape::kEllipse, a, b), start, end) {}

static VekGeometry* Read(VekGeometryReader& in) {
  const VekMathPoint center = in.Point();
  // Declarators are evaluated from left to right, so the first direction is taken from the record
  // first.
  const VekMathVector first = in.Vector(), second = in.Vector();
  const double a = in.Number(), b = in.Number();
  const auto [start, end] = in.Range();
  return in.Make<VekEllipse>(center, first, second, a, b, start, end);
}
static const VekGeometryKind kind(VekEllipse::kType, "VekEllipse", &Read);
