#include "VekNurbsNet.h"

VekNurbsStation::VekNurbsStation(const VekKnotVector& knots, double at) {
  int arc;
  double local;
  knots.SearchArcFromParameter(at, arc, local);
  const int degree = knots.GetDegree(), rank = arc - knots.GetFirstArc();
  first = static_cast<size_t>(knots.FirstVertexForOneArc(arc) - 1), count = static_cast<size_t>(degree + 1);
  double left[VekNurbsData::kMaxDegree], right[VekNurbsData::kMaxDegree];  // the ways to knots, as often as they count
  const auto fill = [&](double* ways, int k, int step) {
    for (int i = 0, more = 0; i < degree; ++i, --more) {
      for (; more == 0; k += step) more = knots.GetKnotMultiplicity(k + 1);
      ways[i] = step * (knots.GetKnots()[k - step] - at);
    }
  };
  fill(left, rank, -1), fill(right, rank + 1, 1);
  shares[0] = 1;
  for (int j = 1; j <= degree; ++j) {
    double saved = 0, slope = 0;
    for (int r = 0; r < j; ++r) {
      const double part = shares[r] / (right[r] + left[j - 1 - r]);
      slopes[r] = slope - degree * part, slope = degree * part;  // those of the last round count
      shares[r] = saved + right[r] * part, saved = left[j - 1 - r] * part;
    }
    shares[j] = saved, slopes[j] = slope;
  }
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

VekSpot VekNurbsNet::EvalSpot(const VekNurbsStation& along, const VekNurbsStation& across) const {
  double sums[3][4] = {};  // the place, and its derivatives along and across the lines
  for (size_t i = 0; i < along.count; ++i) {
    double line[2][4] = {};
    size_t rank = GetRank(along.first + i, across.first);
    for (size_t j = 0; j < across.count; ++j, rank += steps_[1]) {
      const double* const point = &data_.points[3 * rank];
      const double weight = data_.IsRational() ? data_.weights[rank] : 1, share = across.shares[j] * weight,
                   slope = across.slopes[j] * weight;
      for (int c = 0; c < 3; ++c) line[0][c] += share * point[c], line[1][c] += slope * point[c];
      line[0][3] += share, line[1][3] += slope;
    }
    for (int c = 0; c < 4; ++c) {
      sums[0][c] += along.shares[i] * line[0][c], sums[1][c] += along.slopes[i] * line[0][c];
      sums[2][c] += along.shares[i] * line[1][c];
    }
  }
  const double unit = 1 / sums[0][3];
  VekSpot spot{VekMathPoint(sums[0][0] * unit, sums[0][1] * unit, sums[0][2] * unit), {}};
  for (const size_t k : {0, 1})
    for (int c = 0; c < 3; ++c) spot.ways[k][c] = (sums[k + 1][c] - sums[k + 1][3] * spot.at[c]) * unit;
  return spot;
}
