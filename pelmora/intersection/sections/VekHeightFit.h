#pragma once

#include <memory>
#include <vector>

#include "VekHeightPatches.h"

// The distance from a cutting surface to a surface of any kind, followed by polynomials.
//
// They lead through places of each patch that comes near the cutting surface. Patches are halved, or all polynomials
// get a higher degree, until they agree with other places there, much more closely than anything is compared. Around
// the tip of a cone they follow its equation.
struct VekHeightFit {
  using Piece = VekHeightPatches::Piece;

  VekHeightFit(const VekSurface& surface, const VekSurLimits& limits, const VekCuttingSurface& cutter,
               double resolution);
  // The Bernstein coefficients over a patch. `unit`: of the equation, which is followed then; 0: the distance is.
  static void Interpolate(const VekSurface& surface, const VekCuttingSurface& cutter, const Piece& u, const Piece& v,
                          const int degree[2], double unit, double* b);

  std::vector<Piece> pieces[2];  // none where no polynomials follow the surface, or it is torn between two patches
  int degree[2] = {};
  std::vector<char> isNear;                        // VekHeightPatches::Nearness, by u and then by v
  std::vector<std::unique_ptr<double[]>> patches;  // coefficients of those, if none is around a tip
  double error = 0;
};
