#include "VekSurfaceApproximation.h"

#include <algorithm>
#include <vector>

#include "VekGeoObIntError.h"
#include "VekGeometricObjectsInputError.h"
#include "VekNurbsPatches.h"
#include "VekPlane.h"
#include "VekSurfaceJet.h"

namespace {

// A long shape may need nearly all knots in one direction, so only their product is limited: to as many in each
// direction, and more for each patch of the surface.
constexpr size_t kMaxKnots = 400, kMostOfKnot = 4;
constexpr double kLeastStretch = 1e-12;  // between two knots, of the whole width: no formula needs shorter ones

VekKnotVector MakeKnots(const std::vector<double>& values, int degree, int inner) {
  std::vector<int> multiplicities(values.size(), inner);
  multiplicities.front() = multiplicities.back() = degree + 1;
  VekKnotVector knots(degree);
  knots.SetNonUniformKnotVector(degree, static_cast<int>(values.size()), values.data(), multiplicities.data());
  return knots;
}

// With triple knots the three control points about a knot are fixed by value and two derivatives there: each is the
// polar form at the knot, thrice, and two neighbouring knots, (x, y) away from it.
void GetShares(const std::vector<double>& knots, size_t k, double shares[3][3]) {
  const double before = k > 0 ? knots[k - 1] - knots[k] : 0,
               behind = k + 1 < knots.size() ? knots[k + 1] - knots[k] : 0;
  const double x[3] = {before, before, behind}, y[3] = {before, behind, behind};
  for (int p = 0; p < 3; ++p) shares[p][0] = 1, shares[p][1] = (x[p] + y[p]) / 5, shares[p][2] = x[p] * y[p] / 20;
}

VekNurbsBiparData Interpolate(const VekSurface& surface, const std::vector<double>& u, const std::vector<double>& v) {
  VekNurbsBiparData data;
  data.u = MakeKnots(u, 5, 3), data.v = MakeKnots(v, 5, 3);
  const size_t nV = 3 * v.size();
  data.points.resize(3 * 3 * u.size() * nV);
  for (size_t i = 0; i < u.size(); ++i)
    for (size_t j = 0; j < v.size(); ++j) {
      const VekSurParam at = surface.CreateParam(u[i], v[j]);
      double jet[3 * VekJetSize(4)], a[3][3], b[3][3];
      surface.EvalJet(at.GetPatchU(), at.GetPatchV(), u[i], v[j], 4, jet);
      GetShares(u, i, a);
      GetShares(v, j, b);
      for (size_t p = 0; p < 3; ++p)
        for (size_t q = 0; q < 3; ++q)
          for (size_t c = 0; c < 3; ++c) {
            double sum = 0;
            for (int k = 2; k >= 0; --k)
              for (int l = 2; l >= 0; --l)  // derivatives from Taylor coefficients
                sum += a[p][k] * b[q][l] * (k == 2 ? 2 : 1) * (l == 2 ? 2 : 1) * jet[3 * size_t(VekJetIndex(k, l)) + c];
            data.points[3 * ((3 * i + p) * nV + 3 * j + q) + c] = sum;
          }
    }
  return data;
}

std::vector<double> Start(const VekSurPatchAxis* axis, double low, double high) {
  std::vector<double> values = {low};
  if (axis && axis->ends.size() > 2)
    for (const double end : axis->ends)
      if (end > low + 1e-9 * (high - low) && end < high - 1e-9 * (high - low)) values.push_back(end);
  values.push_back(high);
  return values;
}

}  // namespace

VekNurbsBiparData VekApproximateSurface(const VekSurface& surface, const VekSurLimits& limits, double tolerance) {
  double low[2], high[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  if (limits.IsEmpty() || !(high[0] > low[0]) || !(high[1] > low[1]))
    VekGeometricObjectsInputError::Raise("A surface without width is asked for as NURBS data");
  if (surface.GetBasicSurface()->IsATypeOf(VekPlane::kType)) {
    VekNurbsBiparData data;
    data.u = MakeKnots({low[0], high[0]}, 1, 1), data.v = MakeKnots({low[1], high[1]}, 1, 1);
    for (const double u : {low[0], high[0]})
      for (const double v : {low[1], high[1]}) {
        const VekMathPoint point = surface.EvalPoint(surface.CreateParam(u, v));
        data.points.insert(data.points.end(), {point[0], point[1], point[2]});
      }
    return data;
  }
  std::vector<double> knots[2] = {Start(surface.GetParamReference()->GetAxisU(), low[0], high[0]),
                                  Start(surface.GetParamReference()->GetAxisV(), low[1], high[1])};
  const size_t most = (kMaxKnots + kMostOfKnot * knots[0].size()) * (kMaxKnots + kMostOfKnot * knots[1].size());
  bool isHopeless = false;
  for (;;) {
    VekNurbsBiparData data = Interpolate(surface, knots[0], knots[1]);
    const VekNurbsPatches patches(data);
    // Intervals of knots whose cells leave the surface are halved, in the direction that bends more: between the knots
    // of the other direction the error of one shows alone on the knot lines themselves.
    std::vector<char> isBad[2] = {std::vector<char>(knots[0].size() - 1, 0), std::vector<char>(knots[1].size() - 1, 0)};
    const auto deviation = [&](size_t i, size_t j, double a, double b) {
      const double u = knots[0][i] + a * (knots[0][i + 1] - knots[0][i]),
                   v = knots[1][j] + b * (knots[1][j + 1] - knots[1][j]);
      double found[3];
      patches.EvalJet(static_cast<int>(i) + 1, static_cast<int>(j) + 1, u, v, 0, found);
      return surface.EvalPoint(surface.CreateParam(u, v)).DistanceTo(VekMathPoint(found));
    };
    bool isGood = true;
    for (size_t i = 0; i + 1 < knots[0].size(); ++i)
      for (size_t j = 0; j + 1 < knots[1].size(); ++j) {
        const double alongU = std::max(deviation(i, j, 0.5, 0), deviation(i, j, 0.5, 1));
        const double alongV = std::max(deviation(i, j, 0, 0.5), deviation(i, j, 1, 0.5));
        const double inside = std::max(deviation(i, j, 0.5, 0.5), deviation(i, j, 0.25, 0.7));
        if (std::max({alongU, alongV, inside}) <= tolerance) continue;
        isGood = false;
        if (alongU > 0.5 * tolerance || alongU >= alongV) isBad[0][i] = 1;
        if (alongV > 0.5 * tolerance || alongV > alongU) isBad[1][j] = 1;
      }
    if (isGood) return data;
    for (int direction = 0; direction < 2; ++direction) {
      std::vector<double> finer;
      for (size_t k = 0; k < knots[direction].size(); ++k) {
        finer.push_back(knots[direction][k]);
        if (k + 1 == knots[direction].size() || !isBad[direction][k]) continue;
        const double start = knots[direction][k], end = knots[direction][k + 1];
        finer.push_back(0.5 * (start + end));
        isHopeless = isHopeless || end - start <= kLeastStretch * (high[direction] - low[direction]);
      }
      knots[direction].swap(finer);
    }
    if (isHopeless || knots[0].size() * knots[1].size() > most)
      (new VekGeoObIntError("GeoObIntBadGeometry", "VekGeometricObjects"))->Throw(__FILE__, __LINE__);
  }
}
