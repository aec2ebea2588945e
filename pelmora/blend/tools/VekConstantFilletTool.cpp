#include "pelmora/blend/VekConstantFilletTool.h"

#include "VekOzmStream.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekMakeRecordable.h"
#include "pelmora/framework/VekReplayLoader.h"

VekConstantFilletTool::VekConstantFilletTool(VekSoftwareConfiguration* configuration, double radius)
    : VekConnectTool(configuration), radius_(radius) {}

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
  double scale = 1, radius;
  if (version >= 1) VekConnectTool::ReadScaleInfo(stream, scale);
  VekGeoQBRScaleManager* manager = nullptr;
  VekConnectTool::GetScaleManager(scale, manager);
  stream.ReadDouble(radius);
  if (manager) manager->ScaleDouble(radius);
  auto* const tool = new VekConstantFilletTool(radius);
  tool->SetScaleManager(manager);
  return tool;
}
static const VekReplayLoader loader("VekConstantFilletTool", &VekLoadVekConstantFilletTool);
