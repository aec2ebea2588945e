#pragma once

#include "VekDraftSurfaceCreationData.h"
#include "VekSurLimits.h"

class VekGeometry;

// A draft on both sides of a parting surface. Angles are degrees.
struct PELMORA_EXPORT VekDraftBothSidesSurfaceCreationData : VekDraftSurfaceCreationData {
  VekDraftBothSidesSurfaceCreationData() { kind = 1; }
  double direction1[3] = {0, 0, 1};
  double minimumAngle1 = 0;
  VekSurface* supports[3] = {};
  VekSurLimits limits[3];
  VekGeometry* contacts[3] = {};
  int signs[2] = {1, 1};
  short mixingType = 0;
  double direction2[3] = {0, 0, 1};
  double minimumAngle2 = 0;
  double smoothing = 0;
  int constraintMode = 0;
  short side = 0;
};
