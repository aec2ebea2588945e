#pragma once

#include <memory>

#include "VekScaledInput.h"

class VekCrvParam;
class VekPCurve;

// The pieces of a loop in the records of its operators.
void VekWriteLoop(VekOzmStream& stream, int n, const VekPCurve* const* curves, const VekCrvParam* starts,
                  const VekCrvParam* ends);

// The geometry that was read exists as long as the replay. A record without curves gives no pieces, after a null fault.
struct VekLoopRecord {
  VekLoopRecord(VekOzmStream& stream, const char* operatorName);
  int n = 0;
  const VekPCurve* const* curves = nullptr;
  const VekCrvParam *starts = nullptr, *ends = nullptr;
  std::unique_ptr<VekScaledInput> input;
};
