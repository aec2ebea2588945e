#pragma once

#include "VekCrvLimits.h"
#include "VekRawColl.h"

class VekPCurve;

// One curve of a loop on a surface.
struct PCurveDataElement {
  VekPCurve* pCurve = nullptr;
  VekCrvLimits limits;     // the part that belongs to the loop
  bool isPositive = true;  // whether the loop runs from the low limit to the high one
  int edgeIndex = 1;       // the number of the edge to which the curve belongs, from 1
};

using VekListValPCurveDataElement = VekListVal<PCurveDataElement>;
