#pragma once

#include "VekCrvLimits.h"
#include "VekDraftSurfaceCreationData.h"
#include "VekRawColl.h"

class VekCurve;
class VekEdgeCurve;
class VekLaw;
class VekPCurve;

// A draft on one side: rulings that leave a curve of the support under an angle to the pulling direction.
struct PELMORA_EXPORT VekSimpleDraftSurfaceCreationData : VekDraftSurfaceCreationData {
  VekSurface* support = nullptr;
  double pulling[3] = {0, 0, 1};
  VekRawColldouble criticalParams;
  double angle = 0;  // degrees
  VekCurve* neutral = nullptr;
  double height1 = 0, height2 = 0;
  VekCrvLimits limits;
  VekEdgeCurve* edge = nullptr;
  VekPCurve* pcurve = nullptr;
  VekLaw* angleLaw = nullptr;
  VekLaw* secondLaw = nullptr;
  int orientation = 1;
};
