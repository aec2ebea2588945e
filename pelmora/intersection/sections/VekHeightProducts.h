#pragma once

#include <span>
#include <vector>

#include "VekHeightPatches.h"

// The distances from planes to a surface that was turned or extruded, as those of a B-spline surface.
//
// Each is a short sum of products f(u) g(v). Each factor is a spline: profiles mostly are some, and a circle is a
// quotient of two, over its angle in steps of about a quarter turn. So the control points of the whole are products,
// too, and all of them are exact.
struct VekHeightProducts {
  VekHeightProducts(const VekSurface& surface, const VekSurLimits& limits, std::span<const VekMathPlane> planes);

  std::vector<VekHeightPatches::Piece> pieces[2];  // none of surfaces that are made in other ways
  int degree[2] = {}, rows = 0;                    // of control points
  // Of the control points, by u and then by v. The heights above each plane are multiplied by the weights; these are
  // empty where all are 1.
  std::vector<std::vector<double>> heights;
  std::vector<double> weights;
  double size = 0;  // of the numbers from which they are computed
};
