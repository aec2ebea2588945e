/*
 * Keeps the chord of a fillet, writes it after the scale information and makes the tool again from
 * such a record.
 */
#include "pelmora/blend/VekChordalFilletTool.h"

#include "VekIdOf.h"
#include "VekToolRecord.h"

VekChordalFilletTool::VekChordalFilletTool(VekSoftwareConfiguration* configuration, double chord)
    : VekSectionTool(configuration), chord_(chord) {}

VEK_CLASS_RECORD(VekChordalFilletTool, VekConnectTool)

const VekString* VekChordalFilletTool::GetOperatorId() { return VekIdOf<"VekChordalFilletTool">(); }

void VekChordalFilletTool::WriteInput(VekOzmStream& stream) {
  WriteScaleInfo(stream);
  stream.WriteDouble(chord_);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekChordalFilletTool(VekOzmStream& stream, short, short version) {
  VekToolNumbers record(stream, version >= kVekToolHasScale);
  // A chord is a length whatever the tool, so unlike the numbers of a chamfer it needs no type
  // before it can be read as one.
  const double chord = record.ReadLength();
  return record.Finish(new VekChordalFilletTool(chord));
}
static const VekReplayLoader loader("VekChordalFilletTool", &VekLoadVekChordalFilletTool, kVekToolHasScale);
