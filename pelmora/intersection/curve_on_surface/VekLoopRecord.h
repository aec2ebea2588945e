#pragma once

class VekCrvParam;
class VekGeoFactory;
class VekOzmStream;
class VekPCurve;

// The pieces of a loop in the records of its operators.
void VekWriteLoop(VekOzmStream& stream, int n, const VekPCurve* const* curves, const VekCrvParam* starts,
                  const VekCrvParam* ends);

// What was read lives as long as the replay. Without pieces, after a null fault: no curves.
struct VekLoopRecord {
  explicit VekLoopRecord(VekOzmStream& stream);
  int n = 0;
  const VekPCurve* const* curves = nullptr;
  const VekCrvParam *starts = nullptr, *ends = nullptr;
  VekGeoFactory* factory = nullptr;
};
