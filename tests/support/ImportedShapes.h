#pragma once

#include <array>
#include <cmath>
#include <vector>

#include "MakeKnots.h"
#include "VekGeoFactory.h"
#include "VekMathGridOfPoints.h"
#include "VekMathSetOfPoints.h"
#include "VekMathTransformation.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"

// Around a circle that consists of four rational arcs.
constexpr double kImportedCorners[][2] = {{1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}, {1, 0}};

// Turned around an upright axis at `x`. Of degree 2, it consists of quarters of a circle.
struct ImportedProfile {
  double x;
  int degree;
  std::vector<std::array<double, 2>> points;  // control points: radius and height
};

inline ImportedProfile MakePipe(double radius, double low, double high) {
  return {0, 1, {{radius, low}, {radius, high}}};
}
inline ImportedProfile MakeCone(double from, double to, double low, double high) {
  return {0, 1, {{from, low}, {to, high}}};
}
inline ImportedProfile MakeBall(double x, double r, double height = 0) {
  return {x, 2, {{0, height - r}, {r, height - r}, {r, height}, {r, height + r}, {0, height + r}}};
}
inline ImportedProfile MakeRing(double radius, double r, double height = 0) {
  ImportedProfile ring{0, 2, {}};
  for (const auto& [x, y] : kImportedCorners) ring.points.push_back({radius + r * x, height + r * y});
  return ring;
}

// A shape as other programs write it: a rational surface whose control points are multiples of `unit`, or exact with 0.
inline VekNurbsSurface* Import(VekGeoFactory* factory, const VekMathTransformation& place,
                               const ImportedProfile& profile, double unit = 1e-4, bool turnsAlongV = false) {
  const int n = static_cast<int>(profile.points.size()), inner = profile.degree == 2 ? 2 : 1;
  VekMathGridOfPoints poles(turnsAlongV ? n : 9, turnsAlongV ? 9 : n);
  std::vector<double> weights(static_cast<size_t>(9 * n)), knots;
  for (int j = 0; j < n; ++j)
    for (int i = 0; i < 9; ++i) {
      const auto& [radius, height] = profile.points[static_cast<size_t>(j)];
      const auto& [x, y] = kImportedCorners[i];
      VekMathPoint at = place * VekMathPoint(profile.x + radius * x, radius * y, height);
      for (int k = 0; k < 3 && unit > 0; ++k) at[k] = std::round(at[k] / unit) * unit;
      (turnsAlongV ? poles(j, i) : poles(i, j)) = at;
      weights[static_cast<size_t>(turnsAlongV ? i * n + j : j * 9 + i)] =
          std::pow(0.5, 0.5 * (i % 2 + (profile.degree == 2 ? j % 2 : 0)));
    }
  const int arcs = (n - 1 - profile.degree) / inner + 1;
  for (int i = 0; i <= arcs; ++i) knots.push_back(i);
  const VekKnotVector along = MakeKnots(profile.degree, knots, std::vector<int>(static_cast<size_t>(arcs - 1), inner)),
                      around = MakeKnots(2, {0, 1, 2, 3, 4}, {2, 2, 2});
  return factory->CreateNurbsSurface(turnsAlongV ? along : around, turnsAlongV ? around : along, 1, poles,
                                     weights.data());
}

// A circle in the plane of x and y, of rational arcs, as other programs write it. `seam`: the angle at which it begins.
inline VekNurbsCurve* ImportCircle(VekGeoFactory* factory, const VekMathTransformation& place, double radius,
                                   double unit, int arcs = 4, double seam = 0) {
  const double half = std::acos(-1) / arcs;
  VekMathSetOfPoints poles(2 * arcs + 1);
  std::vector<double> weights, knots;
  for (int i = 0; i <= 2 * arcs; ++i) {
    const double weight = i % 2 == 0 ? 1 : std::cos(half), angle = seam + i * half, r = radius / weight;
    VekMathPoint at = place * VekMathPoint(r * std::cos(angle), r * std::sin(angle), 0);
    for (int k = 0; k < 3; ++k) at[k] = std::round(at[k] / unit) * unit;
    poles.Set(i, at), weights.push_back(weight);
    if (i % 2 == 0) knots.push_back(i);
  }
  return factory->CreateNurbsCurve(MakeKnots(2, knots, std::vector<int>(static_cast<size_t>(arcs - 1), 2)), 1, poles,
                                   weights.data());
}
