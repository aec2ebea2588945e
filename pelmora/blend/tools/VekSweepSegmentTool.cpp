#include "pelmora/blend/VekSweepSegmentTool.h"

#include "VekIdOf.h"
#include "VekToolRecord.h"

VekSweepSegmentTool::VekSweepSegmentTool() : VekConnectTool(nullptr) {}

int VekSweepSegmentTool::GetCutterDimension(CutterType type) const {
  return type == CutterCrvSur ? 13 : type == CutterSurSur ? 14 : 0;
}

const VekString* VekSweepSegmentTool::GetOperatorId() { return VekIdOf<"VekSweepSegmentTool">(); }

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekSweepSegmentTool(VekOzmStream& stream, short, short) {
  return VekToolNumbers(stream, false).Finish(new VekSweepSegmentTool);
}
static const VekReplayLoader loader("VekSweepSegmentTool", &VekLoadVekSweepSegmentTool, 1);
