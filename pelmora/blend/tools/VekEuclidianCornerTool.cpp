#include "pelmora/blend/VekEuclidianCornerTool.h"

#include "VekIdOf.h"
#include "VekToolRecord.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kHasScale = 1, kNewest = 1 };

}  // namespace

VekEuclidianCornerTool::VekEuclidianCornerTool(VekSoftwareConfiguration* configuration, int side, double radius)
    : VekConnectTool(configuration), radius_(radius) {
  SetSide(side);
}

const VekString* VekEuclidianCornerTool::GetOperatorId() { return VekIdOf<"VekEuclidianCornerTool">(); }

void VekEuclidianCornerTool::WriteInput(VekOzmStream& stream) {
  WriteScaleInfo(stream);
  stream.WriteDouble(radius_);
  stream.WriteLong(side_);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekEuclidianCornerTool(VekOzmStream& stream, short, short version) {
  VekToolNumbers record(stream, version >= kHasScale);
  const double radius = record.ReadLength();
  const int side = stream.Read<int>();
  return record.Finish(new VekEuclidianCornerTool(nullptr, side, radius));
}
static const VekReplayLoader loader("VekEuclidianCornerTool", &VekLoadVekEuclidianCornerTool, kNewest);
