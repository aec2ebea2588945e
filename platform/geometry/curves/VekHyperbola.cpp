#include "VekHyperbola.h"

#include "VekGeometryKind.h"
#include "VekGeometryReader.h"

VekHyperbola::VekHyperbola(VekGeoFactory* holder, const VekMathPoint& center, const VekMathVector& first,
                           const VekMathVector& second, double a, double b, double start, double end)
    : VekConic(holder, center, first, second, VekConicShape(VekConicShape::kHyperbola, a, b), start, end) {}

static VekGeometry* Read(VekGeometryReader& in) {
  const VekMathPoint center = in.Point();
  const VekMathVector first = in.Vector(), second = in.Vector();
  const double a = in.Number(), b = in.Number();
  const auto [start, end] = in.Range();
  return in.Make<VekHyperbola>(center, first, second, a, b, start, end);
}
static const VekGeometryKind kind(VekHyperbola::kType, "VekHyperbola", &Read);
