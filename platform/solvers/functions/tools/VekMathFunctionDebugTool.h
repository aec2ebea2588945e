#pragma once

#include "PelmoraExport.h"

class VekMathFunctionX;
class VekMathInterval;
class VekOzmOutput;

// Tables of a function's samples, for the eye.
struct PELMORA_EXPORT VekMathFunctionDebugTool {
  static void SampleDump(VekOzmOutput&, const VekMathFunctionX&, const VekMathInterval&, int n,
                         const VekMathFunctionX* other = nullptr);
  // Adds how far the derivatives are from differences.
  static void SampleDumpAndDerivControl(VekOzmOutput&, const VekMathFunctionX&, const VekMathInterval&, int n);
};
