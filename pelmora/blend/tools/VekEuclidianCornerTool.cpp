#include "pelmora/blend/VekEuclidianCornerTool.h"

#include "VekToolRecord.h"

VekEuclidianCornerTool::VekEuclidianCornerTool(VekSoftwareConfiguration* configuration, int side, double radius)
    : VekConnectTool(configuration), radius_(radius) {
  SetSide(side);
}

const VekString* VekEuclidianCornerTool::GetOperatorId() {
  static const VekString id("VekEuclidianCornerTool");
  return &id;
}

VekExtOzmReplay* VekEuclidianCornerTool::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  return VekMakeRecordable(levelOfRuntime, versionOfStream, 1);
}

void VekEuclidianCornerTool::WriteInput(VekOzmStream& stream) {
  WriteScaleInfo(stream);
  stream.WriteDouble(radius_);
  stream.WriteLong(side_);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekEuclidianCornerTool(VekOzmStream& stream, short, short version) {
  VekToolNumbers record(stream, version >= 1);
  const double radius = record.ReadLength();
  int side;
  stream.ReadLong(side);
  return record.Finish(new VekEuclidianCornerTool(nullptr, side, radius));
}
static const VekReplayLoader loader("VekEuclidianCornerTool", &VekLoadVekEuclidianCornerTool);
