#include "VekParabola.h"

#include "VekGeometryKind.h"
#include "VekGeometryReader.h"

VekParabola::VekParabola(VekGeoFactory* holder, const VekMathPoint& center, const VekMathVector& first,
                         const VekMathVector& second, double focalParam, double start, double end)
    : VekConic(holder, center, first, second, VekConicShape(VekConicShape::kParabola, focalParam, 1), start, end) {}

static VekGeometry* Read(VekGeometryReader& in) {
  const VekMathPoint center = in.Point();
  const VekMathVector first = in.Vector(), second = in.Vector();
  const double focalParam = in.Number();
  const auto [start, end] = in.Range();
  return in.Make<VekParabola>(center, first, second, focalParam, start, end);
}
static const VekGeometryKind kind(VekParabola::kType, "VekParabola", &Read);
