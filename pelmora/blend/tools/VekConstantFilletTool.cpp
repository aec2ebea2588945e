#include "pelmora/blend/VekConstantFilletTool.h"

#include "VekToolRecord.h"

VekConstantFilletTool::VekConstantFilletTool(VekSoftwareConfiguration* configuration, double radius)
    : VekSectionTool(configuration), radius_(radius) {}

const VekOzmVirtualMetaClass& VekConstantFilletTool::StaticMetaClass() {
  static const VekOzmVirtualMetaClass record("VekConstantFilletTool", &VekConnectTool::StaticMetaClass());
  return record;
}

const VekOzmVirtualMetaClass& VekConstantFilletTool::GetMetaClass() const { return StaticMetaClass(); }

int VekConstantFilletTool::GetCutterDimension(CutterType type) const {
  return type == CutterCrvSur ? 13 : type == CutterCrvCrv ? 12 : 14;
}

const VekString* VekConstantFilletTool::GetOperatorId() {
  static const VekString id("VekConstantFilletTool");
  return &id;
}

VekExtOzmReplay* VekConstantFilletTool::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  return VekMakeRecordable(levelOfRuntime, versionOfStream, 1);
}

void VekConstantFilletTool::WriteInput(VekOzmStream& stream) {
  WriteScaleInfo(stream);
  stream.WriteDouble(radius_);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekConstantFilletTool(VekOzmStream& stream, short, short version) {
  VekToolNumbers record(stream, version >= 1);
  const double radius = record.ReadLength();
  return record.Finish(new VekConstantFilletTool(radius));
}
static const VekReplayLoader loader("VekConstantFilletTool", &VekLoadVekConstantFilletTool);
