/*
 * Keeps the radius and the side of a corner and takes both through a record, in which the radius
 * comes first, behind the scale information.
 */
#include "pelmora/blend/VekEuclidianCornerTool.h"

#include "VekIdOf.h"
#include "VekToolRecord.h"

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
  // Older records have no scale information in front of the radius, and expecting some would shift
  // all that follows.
  VekToolNumbers record(stream, version >= kVekToolHasScale);
  const double radius = record.ReadLength();
  const int side = stream.Read<int>();
  return record.Finish(new VekEuclidianCornerTool(nullptr, side, radius));
}
static const VekReplayLoader loader("VekEuclidianCornerTool", &VekLoadVekEuclidianCornerTool, kVekToolHasScale);
