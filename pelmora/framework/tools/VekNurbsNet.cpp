/*
 * Computes places of a surface and their derivatives from its control points. A VekNurbsStation
 * holds, for one value of one parameter, which control points count and how much; VekNurbsNet
 * joins two stations, one for each parameter, to a place. VekNurbsReader keeps the last station of
 * each parameter, so a row of places with the same u works that one out once. Stations depend on
 * the knots alone, not on the points.
 */
#include "VekNurbsNet.h"

// Most surfaces that other systems or an approximation made of curved shapes have the degree 5: loops over that are
// unrolled. N is the degree if it is known when compiling, or 0.

// By the ways from a place to the knots on both of its sides.
template <int N>
static void FindShares(int degree, const double* left, const double* right, double* shares, double* slopes) {
  const int n = N > 0 ? N : degree;
  shares[0] = 1;
#pragma GCC unroll 5
  // Each round turns the shares of the degree j - 1 into those of the degree j in place, while
  // `saved` carries a part on to the next share. The last round stands apart, because the slopes
  // come from the shares of the degree n - 1.
  for (int j = 1; j < n; ++j) {
    double saved = 0;
#pragma GCC unroll 5
    for (int r = 0; r < j; ++r) {
      // Both ways together span at least the arc around the parameter, so the divisor is above 0
      // if the arc has a length.
      const double part = shares[r] / (right[r] + left[j - 1 - r]);
      shares[r] = saved + right[r] * part, saved = left[j - 1 - r] * part;
    }
    shares[j] = saved;
  }
  double saved = 0, slope = 0;
#pragma GCC unroll 5
  for (int r = 0; r < n; ++r) {
    const double part = shares[r] / (right[r] + left[n - 1 - r]), next = n * part;
    // For the degree 2, the ways 0.25, 0.25 to the left and 0.75, 1.75 to the right give the
    // slopes -1.5, 1.25, 0.25 and the shares 0.5625, 0.40625, 0.03125. The former add up to 0 and
    // the latter to 1.
    slopes[r] = slope - next, slope = next;
    shares[r] = saved + right[r] * part, saved = left[n - 1 - r] * part;
  }
  shares[n] = saved, slopes[n] = slope;
}

template <int N>
[[gnu::always_inline]] static inline VekMathVector SumPoints(int degree, const double* shares, const double* point,
                                                             size_t apart) {
  const int n = N > 0 ? N : degree;
  double x = 0, y = 0, z = 0;
#pragma GCC unroll 6
  for (int j = 0; j <= n; ++j, point += apart)
    x += shares[j] * point[0], y += shares[j] * point[1], z += shares[j] * point[2];
  return {x, y, z};
}

// The sum of the control points of a line, which stand so far apart.
[[gnu::always_inline]] static inline VekMathVector SumPoints(size_t count, const double* shares, const double* first,
                                                             size_t apart) {
  return count == 6 ? SumPoints<5>(5, shares, first, apart)
                    : SumPoints<0>(static_cast<int>(count) - 1, shares, first, apart);
}

VekNurbsStation::VekNurbsStation(const VekKnotVector& knots, double at) {
  int arc;
  double local;
  knots.SearchArcFromParameter(at, arc, local);
  const int degree = knots.GetDegree(), rank = arc - knots.GetFirstArc();
  first = static_cast<size_t>(knots.FirstVertexForOneArc(arc) - 1), count = static_cast<size_t>(degree + 1);
  const double* const values = knots.GetKnots();
  double left[VekNurbsData::kMaxDegree], right[VekNurbsData::kMaxDegree];  // the ways to knots, as often as they count
  // The nearest knot comes first, and a multiple one is entered repeatedly. In the knots 0, 0, 0,
  // 1, 2, 2, 2 of the degree 2, the parameter 0.25 has the ways 0.25, 0.25 and 0.75, 1.75. The
  // loops end only when `degree` ways are found, so the knots on each side must count that often.
  for (int i = 0, k = rank; i < degree; --k)
    for (int more = knots.GetKnotMultiplicity(k + 1); more > 0 && i < degree; --more) left[i++] = at - values[k];
  for (int i = 0, k = rank + 1; i < degree; ++k)
    for (int more = knots.GetKnotMultiplicity(k + 1); more > 0 && i < degree; --more) right[i++] = values[k] - at;
  if (degree == 5)
    FindShares<5>(degree, left, right, shares, slopes);
  else
    FindShares<0>(degree, left, right, shares, slopes);
}

VekMathPoint VekNurbsNet::Eval(const VekNurbsStation& along, const VekNurbsStation& across) const {
  const size_t step = steps_[1], count = across.count;
  VekMathVector sum;
  if (!data_.IsRational()) {
    for (size_t i = 0; i < along.count; ++i) {
      const double* const first = &data_.points[3 * GetRank(along.first + i, across.first)];
      sum += SumPoints(count, across.shares, first, 3 * step) * along.shares[i];
    }
    return VekMathPoint() + sum;
  }
  // Weighted points and weights are summed separately over both parameters and divided once at the
  // end. Dividing line by line would lose how much each line weighs.
  double weights = 0;
  for (size_t i = 0; i < along.count; ++i) {
    const size_t rank = GetRank(along.first + i, across.first);
    const double *point = &data_.points[3 * rank], *weight = &data_.weights[rank];
    double x = 0, y = 0, z = 0, w = 0;
    for (size_t j = 0; j < count; ++j, point += 3 * step, weight += step) {
      const double share = across.shares[j] * *weight;
      x += share * point[0], y += share * point[1], z += share * point[2], w += share;
    }
    sum += VekMathVector(x, y, z) * along.shares[i], weights += w * along.shares[i];
  }
  return VekMathPoint() + sum * (1 / weights);
}

VekSpot VekNurbsNet::EvalSpot(const VekNurbsStation& along, const VekNurbsStation& across) const {
  const size_t step = steps_[1], count = across.count;
  if (!data_.IsRational()) {
    VekSpot spot;
    for (size_t i = 0; i < along.count; ++i) {
      const double* const first = &data_.points[3 * GetRank(along.first + i, across.first)];
      const VekMathVector place = SumPoints(count, across.shares, first, 3 * step),
                          way = SumPoints(count, across.slopes, first, 3 * step);
      spot.at += place * along.shares[i];
      spot.ways[0] += place * along.slopes[i], spot.ways[1] += way * along.shares[i];
    }
    return spot;
  }
  double sums[3][4] = {};  // the place, and its derivatives along and across the lines
  for (size_t i = 0; i < along.count; ++i) {
    const size_t rank = GetRank(along.first + i, across.first);
    const double *point = &data_.points[3 * rank], *weight = &data_.weights[rank];
    double x = 0, y = 0, z = 0, w = 0, dx = 0, dy = 0, dz = 0, dw = 0;
    for (size_t j = 0; j < count; ++j, point += 3 * step, weight += step) {
      const double share = across.shares[j] * *weight, slope = across.slopes[j] * *weight;
      x += share * point[0], y += share * point[1], z += share * point[2], w += share;
      dx += slope * point[0], dy += slope * point[1], dz += slope * point[2], dw += slope;
    }
    const double line[4] = {x, y, z, w}, slopes[4] = {dx, dy, dz, dw}, share = along.shares[i], slope = along.slopes[i];
    for (int c = 0; c < 4; ++c)
      sums[0][c] += share * line[c], sums[1][c] += slope * line[c], sums[2][c] += share * slopes[c];
  }
  const double unit = 1 / sums[0][3];
  VekSpot spot{VekMathPoint(sums[0][0] * unit, sums[0][1] * unit, sums[0][2] * unit), {}};
  // By the quotient rule, the derivative of X / W is (X' - W' * place) / W, so the place has to be
  // known first.
  for (const size_t k : {0, 1})
    for (int c = 0; c < 3; ++c) spot.ways[k][c] = (sums[k + 1][c] - sums[k + 1][3] * spot.at[c]) * unit;
  return spot;
}

const VekNurbsStation& VekNurbsReader::Find(size_t k, double at) {
  // NAN is unequal to itself, so the first call for each parameter always builds a station. Each
  // parameter has its own slot, so the references for u and v can be used together.
  if (at != at_[k]) stations_[k] = {data_.GetKnots(static_cast<int>(k) + 1), at}, at_[k] = at;
  return stations_[k];
}
