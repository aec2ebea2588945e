#include "VekNurbsNet.h"

VekNurbsStation::VekNurbsStation(const VekKnotVector& knots, double at) {
  int arc;
  double local;
  knots.SearchArcFromParameter(at, arc, local);
  const int degree = knots.GetDegree(), rank = arc - knots.GetFirstArc();
  first = static_cast<size_t>(knots.FirstVertexForOneArc(arc) - 1), count = static_cast<size_t>(degree + 1);
  const double* const values = knots.GetKnots();
  double left[VekNurbsData::kMaxDegree], right[VekNurbsData::kMaxDegree];  // the ways to knots, as often as they count
  for (int i = 0, k = rank; i < degree; --k)
    for (int more = knots.GetKnotMultiplicity(k + 1); more > 0 && i < degree; --more) left[i++] = at - values[k];
  for (int i = 0, k = rank + 1; i < degree; ++k)
    for (int more = knots.GetKnotMultiplicity(k + 1); more > 0 && i < degree; --more) right[i++] = values[k] - at;
  shares[0] = 1;
  for (int j = 1; j < degree; ++j) {
    double saved = 0;
    for (int r = 0; r < j; ++r) {
      const double part = shares[r] / (right[r] + left[j - 1 - r]);
      shares[r] = saved + right[r] * part, saved = left[j - 1 - r] * part;
    }
    shares[j] = saved;
  }
  double saved = 0, slope = 0;
  for (int r = 0; r < degree; ++r) {
    const double part = shares[r] / (right[r] + left[degree - 1 - r]), next = degree * part;
    slopes[r] = slope - next, slope = next;
    shares[r] = saved + right[r] * part, saved = left[degree - 1 - r] * part;
  }
  shares[degree] = saved, slopes[degree] = slope;
}

VekMathPoint VekNurbsNet::Eval(const VekNurbsStation& along, const VekNurbsStation& across) const {
  const size_t step = steps_[1], count = across.count;
  double x = 0, y = 0, z = 0, weights = 0;
  for (size_t i = 0; i < along.count; ++i) {
    const size_t rank = GetRank(along.first + i, across.first);
    const double* point = &data_.points[3 * rank];
    double line[4] = {};
    if (data_.IsRational()) {
      const double* weight = &data_.weights[rank];
      for (size_t j = 0; j < count; ++j, point += 3 * step, weight += step) {
        const double share = across.shares[j] * *weight;
        line[0] += share * point[0], line[1] += share * point[1], line[2] += share * point[2], line[3] += share;
      }
    } else {
      for (size_t j = 0; j < count; ++j, point += 3 * step) {
        const double share = across.shares[j];
        line[0] += share * point[0], line[1] += share * point[1], line[2] += share * point[2];
      }
    }
    const double share = along.shares[i];
    x += share * line[0], y += share * line[1], z += share * line[2], weights += share * line[3];
  }
  if (!data_.IsRational()) return VekMathPoint(x, y, z);
  return VekMathPoint(x / weights, y / weights, z / weights);
}

VekSpot VekNurbsNet::EvalSpot(const VekNurbsStation& along, const VekNurbsStation& across) const {
  const size_t step = steps_[1], count = across.count;
  double sums[3][4] = {};  // the place, and its derivatives along and across the lines
  for (size_t i = 0; i < along.count; ++i) {
    const size_t rank = GetRank(along.first + i, across.first);
    const double *point = &data_.points[3 * rank], *weight = data_.IsRational() ? &data_.weights[rank] : nullptr;
    double x = 0, y = 0, z = 0, w = 0, dx = 0, dy = 0, dz = 0, dw = 0;
    for (size_t j = 0; j < count; ++j, point += 3 * step) {
      double share = across.shares[j], slope = across.slopes[j];
      if (weight) share *= *weight, slope *= *weight, weight += step;
      x += share * point[0], y += share * point[1], z += share * point[2], w += share;
      dx += slope * point[0], dy += slope * point[1], dz += slope * point[2], dw += slope;
    }
    const double line[4] = {x, y, z, w}, slopes[4] = {dx, dy, dz, dw}, share = along.shares[i], slope = along.slopes[i];
    for (int c = 0; c < 4; ++c)
      sums[0][c] += share * line[c], sums[1][c] += slope * line[c], sums[2][c] += share * slopes[c];
  }
  const double unit = 1 / sums[0][3];
  VekSpot spot{VekMathPoint(sums[0][0] * unit, sums[0][1] * unit, sums[0][2] * unit), {}};
  for (const size_t k : {0, 1})
    for (int c = 0; c < 3; ++c) spot.ways[k][c] = (sums[k + 1][c] - sums[k + 1][3] * spot.at[c]) * unit;
  return spot;
}

const VekNurbsStation& VekNurbsReader::Find(size_t k, double at) {
  if (at != at_[k]) stations_[k] = {data_.GetKnots(static_cast<int>(k) + 1), at}, at_[k] = at;
  return stations_[k];
}
