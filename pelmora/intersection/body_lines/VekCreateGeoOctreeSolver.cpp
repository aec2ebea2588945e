/*
 * Entry points that make a solver for one body, starting at depth 0 where its cube is a single
 * cell, or a box over faces the caller already holds; both are new objects.
 */
#include <vector>

#include "VekBody.h"
#include "VekFactoryTools.h"
#include "VekGeoBox.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekGeoFace.h"
#include "pelmora/intersection/VekGeoOctreeSolver.h"

VekGeoOctreeSolver* VekCreateGeoOctreeSolver(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                             VekBody* body) {
  return new VekGeoOctreeSolver(factory, configuration, body, 0);
}

VekPGMGeoBox* VekCreateGeoBox(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathBox& box,
                              VekPGMGeoFace** faces, int n) {
  if (VekReportMissingItems(n, faces)) return nullptr;
  std::vector<VekGeoFace*> given;
  // The cast is unchecked, so each handle has to be a VekGeoFace.
  for (int i = 0; i < n; ++i) given.push_back(static_cast<VekGeoFace*>(faces[i]));
  return new VekGeoBox(factory, configuration, box, given);
}
