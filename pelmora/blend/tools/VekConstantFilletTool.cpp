/*
 * Keeps the constant radius of a fillet and takes it through a record: WriteInput puts the scale
 * information before the radius, and the loader reads in that order to make the tool again.
 */
#include "pelmora/blend/VekConstantFilletTool.h"

#include "VekIdOf.h"
#include "VekToolRecord.h"

VekConstantFilletTool::VekConstantFilletTool(VekSoftwareConfiguration* configuration, double radius)
    : VekSectionTool(configuration), radius_(radius) {}

VEK_CLASS_RECORD(VekConstantFilletTool, VekConnectTool)

int VekConstantFilletTool::GetCutterDimension(CutterType type) const {
  return type == CutterCrvSur ? 13 : type == CutterCrvCrv ? 12 : 14;
}

const VekString* VekConstantFilletTool::GetOperatorId() { return VekIdOf<"VekConstantFilletTool">(); }

void VekConstantFilletTool::WriteInput(VekOzmStream& stream) {
  WriteScaleInfo(stream);
  stream.WriteDouble(radius_);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekConstantFilletTool(VekOzmStream& stream, short, short version) {
  // Records older than kVekToolHasScale begin with the radius, so the reader must not look for
  // scale information in them.
  VekToolNumbers record(stream, version >= kVekToolHasScale);
  const double radius = record.ReadLength();
  return record.Finish(new VekConstantFilletTool(radius));
}
static const VekReplayLoader loader("VekConstantFilletTool", &VekLoadVekConstantFilletTool, kVekToolHasScale);
