#pragma once

#include <memory>

#include "VekScaledInput.h"

class VekCrvParam;
class VekPCurve;

// The pieces of a loop in the records of its operators.
void VekWriteLoop(VekOzmStream& stream, int n, const VekPCurve* const* curves, const VekCrvParam* starts,
                  const VekCrvParam* ends);

// What was read lives as long as the replay. Without pieces, after a null fault: no curves.
struct VekLoopRecord {
  VekLoopRecord(VekOzmStream& stream, const char* operatorName);
  int n = 0;
  const VekPCurve* const* curves = nullptr;
  const VekCrvParam *starts = nullptr, *ends = nullptr;
  std::unique_ptr<VekScaledInput> input;
};
