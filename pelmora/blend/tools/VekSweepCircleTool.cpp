#include "pelmora/blend/VekSweepCircleTool.h"

#include "VekIdOf.h"
#include "VekToolRecord.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kHasScale = 2, kNewest = 2 };

}  // namespace

VekSweepCircleTool::VekSweepCircleTool(double radius) : VekConnectTool(nullptr), radius_(radius) {}

const VekString* VekSweepCircleTool::GetOperatorId() { return VekIdOf<"VekSweepCircleTool">(); }

void VekSweepCircleTool::WriteInput(VekOzmStream& stream) {
  WriteScaleInfo(stream);
  stream.WriteDouble(radius_);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekSweepCircleTool(VekOzmStream& stream, short, short version) {
  VekToolNumbers record(stream, version >= kHasScale);
  const double radius = record.ReadLength();
  return record.Finish(new VekSweepCircleTool(radius));
}
static const VekReplayLoader loader("VekSweepCircleTool", &VekLoadVekSweepCircleTool, kNewest);
