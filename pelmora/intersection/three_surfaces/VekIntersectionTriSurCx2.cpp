/*
 * Computes the point common to three planes from their origins and normals, then turns it into
 * parameters on each surface. Parallel pairs are sorted out first: a gap between them means no
 * solution, while coinciding planes go to the inherited search. The inherited Store has the last
 * word on limits.
 */
#include "VekIntersectionTriSurCx2.h"

#include <cmath>

#include "VekFactoryTools.h"
#include "VekPlane.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekRequireFinite.h"

VEK_CLASS_RECORD(VekIntersectionTriSurCx2, VekIntersectionTriSurImp)

int VekIntersectionTriSurCx2::RunOperator() {
  ResetSolutions();
  if (VekReportMissing(surfaces_[0], surfaces_[1], surfaces_[2])) return 0;
  VekRequireFinite(*this, "VekSurLimits", limits_[0], limits_[1], limits_[2]);
  const VekPlane* planes[3];
  VekMathPoint origins[3];
  VekMathVector directions[3][2], normals[3];
  for (int i = 0; i < 3; ++i) {
    planes[i] = static_cast<const VekPlane*>(surfaces_[i]->GetBasicSurface());
    planes[i]->GetAxis(origins[i], directions[i][0], directions[i][1]);
    normals[i] = directions[i][0] ^ directions[i][1];
  }
  bool coincide = false;
  // The pairs are (0, 1), (1, 2) and (2, 0). A gap in a later pair still ends the run after an
  // earlier pair coincided.
  for (int i = 0; i < 3; ++i) {
    const int k = (i + 1) % 3;
    if (!normals[i].IsParallel(normals[k], GetModelTolerance().RelativeEpsilon())) continue;
    if (std::fabs((origins[i] - origins[k]) * normals[i]) > resolution_) return 0;
    coincide = true;
  }
  if (coincide) return VekIntersectionTriSurImp::RunOperator();

  // From the first origin, which keeps the digits of planes far from the model's.
  const VekMathVector across[3] = {normals[1] ^ normals[2], normals[2] ^ normals[0], normals[0] ^ normals[1]};
  const double volume = normals[0] * across[0];
  if (std::fabs(volume) <= GetModelTolerance().RelativeEpsilon()) return 0;  // all along one direction
  VekMathVector way;
  // Index 0 is left out because its offset is zero. Planes x=1, y=2, z=3 with origins (1,0,0),
  // (0,2,0), (0,0,3) give way (0,2,3) and point (1,2,3).
  for (int i = 1; i < 3; ++i) way += across[i] * ((origins[i] - origins[0]) * normals[i] / volume);
  const VekMathPoint point = origins[0] + way;
  Solution solution;
  for (size_t i = 0; i < 3; ++i) {
    const VekMathVector at = point - origins[i];
    solution[i] = surfaces_[i]->CreateParam(planes[i]->GetMap(1).ToParameter(at * directions[i][0]),
                                            planes[i]->GetMap(2).ToParameter(at * directions[i][1]));
  }
  Store(solution);
  return 1;
}
