#include "pelmora/blend/VekChordalFilletTool.h"

#include "VekToolRecord.h"

VekChordalFilletTool::VekChordalFilletTool(VekSoftwareConfiguration* configuration, double chord)
    : VekSectionTool(configuration), chord_(chord) {}

const VekOzmVirtualMetaClass& VekChordalFilletTool::StaticMetaClass() {
  static const VekOzmVirtualMetaClass record("VekChordalFilletTool", &VekConnectTool::StaticMetaClass());
  return record;
}

const VekOzmVirtualMetaClass& VekChordalFilletTool::GetMetaClass() const { return StaticMetaClass(); }

const VekString* VekChordalFilletTool::GetOperatorId() {
  static const VekString id("VekChordalFilletTool");
  return &id;
}

VekExtOzmReplay* VekChordalFilletTool::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  return VekMakeRecordable(levelOfRuntime, versionOfStream, 1);
}

void VekChordalFilletTool::WriteInput(VekOzmStream& stream) {
  WriteScaleInfo(stream);
  stream.WriteDouble(chord_);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekChordalFilletTool(VekOzmStream& stream, short, short version) {
  VekToolNumbers record(stream, version >= 1);
  const double chord = record.ReadLength();
  return record.Finish(new VekChordalFilletTool(chord));
}
static const VekReplayLoader loader("VekChordalFilletTool", &VekLoadVekChordalFilletTool);
