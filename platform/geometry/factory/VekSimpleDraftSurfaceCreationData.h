#pragma once

#include "VekCrvLimits.h"
#include "VekDraftSurfaceCreationData.h"
#include "VekMathVector.h"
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
  double lawUnit = 1;  // the length that is 1 in the laws: another one after the model was scaled
  int orientation = 1;
  // Where a draft meets its neighbour, low and high: over the last part of the profile, up to a parameter, the rulings
  // are shifted and turned more and more.
  struct End {
    VekMathVector shift, turn;
    double at = 0, over = 0;  // 0: none
  };
  End ends[2];
};
