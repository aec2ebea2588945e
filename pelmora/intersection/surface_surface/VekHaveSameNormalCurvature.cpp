/*
 * Tells whether two surfaces bend alike across a given direction at one parameter of each, by
 * comparing signed curvatures once both normals count as pointing to the same side.
 */
#include "pelmora/intersection/VekHaveSameNormalCurvature.h"

#include <cmath>

#include "VekFactoryTools.h"
#include "VekMathVector.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/analysis/VekLocalAnalysis2D.h"

// Gives 0 and a zero curvature for a missing surface, an irregular parameter or a direction
// without length, so a caller must test the result before it uses the curvature.
int VekNormalCurvatureAlongDirection(VekSoftwareConfiguration* configuration, const VekSurface* surface,
                                     const double uv[2], const double direction[2], double& curvature) {
  curvature = 0;
  if (VekReportMissing(surface)) return 0;
  VekLocalAnalysis2D local(configuration, surface, surface->CreateParam(uv[0], uv[1]));
  if (!local.IsARegularParam()) return 0;
  // Perpendicular in space, whatever the units of the parameters are.
  double E, F, G;
  local.GetFirstFundamentalForm(E, F, G);
  // With E = 4, F = 0, G = 1 and direction (1, 1) this gives (-1, 4), and 4 * 1 * (-1) + 1 * 1 * 4
  // = 0 in the metric of the surface.
  const double u = -(F * direction[0] + G * direction[1]), v = E * direction[0] + F * direction[1];
  if (!(E * u * u + 2 * F * u * v + G * v * v > 0)) return 0;
  curvature = local.GetCurvatureAlongDirection(u, v);
  return 1;
}

bool VekHaveSameNormalCurvature(VekSoftwareConfiguration* configuration, const VekSurface* first,
                                const VekSurface* second, const double uvrs[4], const double directions[4]) {
  double curvatures[2];
  if (!VekNormalCurvatureAlongDirection(configuration, first, uvrs, directions, curvatures[0]) ||
      !VekNormalCurvatureAlongDirection(configuration, second, uvrs + 2, directions + 2, curvatures[1]))
    return false;
  VekMathVector normals[2];
  first->EvalNormal(first->CreateParam(uvrs[0], uvrs[1]), normals[0]);
  second->EvalNormal(second->CreateParam(uvrs[2], uvrs[3]), normals[1]);
  // The sign of a curvature depends on the side to which its normal points.
  if (normals[0] * normals[1] < 0) curvatures[1] = -curvatures[1];
  // The bound is relative to the curvatures; two flat directions pass as 0 <= 0.
  return std::fabs(curvatures[0] - curvatures[1]) <=
         (std::fabs(curvatures[0]) + std::fabs(curvatures[1])) * first->GetToleranceObject().Resolution();
}
