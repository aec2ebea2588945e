#include "VekNurbsNet.h"

#include "VekBSpline.h"

VekNurbsStation::VekNurbsStation(const VekKnotVector& knots, double at) {
  int arc;
  double local;
  knots.SearchArcFromParameter(at, arc, local);
  const int degree = knots.GetDegree(), rank = arc - knots.GetFirstArc();
  first = static_cast<size_t>(knots.FirstVertexForOneArc(arc) - 1), count = static_cast<size_t>(degree + 1);
  double flat[2 * VekNurbsData::kMaxDegree];  // the knots on both sides, as often as they count
  for (int i = degree - 1, k = rank, times = 0; i >= 0; --i) {
    if (times++ == knots.GetKnotMultiplicity(k + 1)) --k, times = 1;
    flat[i] = knots.GetKnots()[k];
  }
  for (int i = degree, k = rank + 1, times = 0; i < 2 * degree; ++i) {
    if (times++ == knots.GetKnotMultiplicity(k + 1)) ++k, times = 1;
    flat[i] = knots.GetKnots()[k];
  }
  VekBSplineBasis(flat, degree, degree - 1, at, 0, shares);
}

VekMathPoint VekNurbsNet::Eval(const VekNurbsStation& along, const VekNurbsStation& across) const {
  // Of the coordinates themselves: on a shape that stands upright about the origin, opposite places stay opposite.
  double sum[4] = {};
  for (size_t i = 0; i < along.count; ++i)
    for (size_t j = 0; j < across.count; ++j) {
      const size_t line = across.first + j;
      const VekMathPoint point = GetPoint(along.first + i, line);
      const double weight = along.shares[i] * across.shares[j] * GetWeight(along.first + i, line);
      for (int c = 0; c < 3; ++c) sum[c] += weight * point[c];
      sum[3] += weight;
    }
  return VekMathPoint(sum[0] / sum[3], sum[1] / sum[3], sum[2] / sum[3]);
}
