#pragma once

#include "PelmoraExport.h"

class VekMathFunctionX;
class VekMathInterval;
class VekOzmOutput;

// Prints tables of a function's samples.
struct PELMORA_EXPORT VekMathFunctionDebugTool {
  static void SampleDump(VekOzmOutput&, const VekMathFunctionX&, const VekMathInterval&, int n,
                         const VekMathFunctionX* other = nullptr);
  // Adds the differences between the derivatives and finite differences.
  static void SampleDumpAndDerivControl(VekOzmOutput&, const VekMathFunctionX&, const VekMathInterval&, int n);
};
