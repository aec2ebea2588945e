#pragma once

#include "VekCrvLimits.h"
#include "VekLayDownPath.h"
#include "pelmora/projection/VekLayDownCrvSurCx2.h"

class VekSurface;

// One curve of the result, made at first use.
struct VekLayDownCrvSurCx2::Result {
  int curve = 0;  // among the inputs, from 0
  VekSurface* surface = nullptr;
  VekLaidStretch stretch;
  VekPCurve* input = nullptr;  // an input that comes back; then there is no stretch
  VekCrvLimits onInput;
  VekPCurve* image = nullptr;
};
