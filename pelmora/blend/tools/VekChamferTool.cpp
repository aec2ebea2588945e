#include "pelmora/blend/VekChamferTool.h"

#include <memory>

#include "VekOzmStream.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekMakeRecordable.h"
#include "pelmora/framework/VekReplayLoader.h"

VekChamferTool::VekChamferTool() : VekConnectTool(nullptr) {}

VekChamferTool::VekChamferTool(VekSoftwareConfiguration* configuration, double first, double second, int type)
    : VekConnectTool(configuration), type_(type), first_(first), second_(second) {}

VekChamferTool::VekChamferTool(VekSoftwareConfiguration* configuration, double first, double second, VekCurve* hold)
    : VekConnectTool(configuration), type_(VekChamferD1D2ToolType), first_(first), second_(second), hold_(hold) {}

VekChamferTool::~VekChamferTool() = default;

const VekOzmVirtualMetaClass& VekChamferTool::StaticMetaClass() {
  static const VekOzmVirtualMetaClass record("VekChamferTool", &VekConnectTool::StaticMetaClass());
  return record;
}

const VekOzmVirtualMetaClass& VekChamferTool::GetMetaClass() const { return StaticMetaClass(); }

int VekChamferTool::GetCutterDimension(CutterType type) const {
  return type == CutterSurSur ? 10 : type == CutterCrvCrv ? 9 : 0;
}

const VekString* VekChamferTool::GetOperatorId() {
  static const VekString id("VekChamferTool");
  return &id;
}

VekExtOzmReplay* VekChamferTool::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  return VekMakeRecordable(levelOfRuntime, versionOfStream, 2);
}

void VekChamferTool::WriteInput(VekOzmStream& stream) {
  WriteScaleInfo(stream);
  stream.WriteDouble(first_);
  stream.WriteDouble(second_);
  stream.WriteLong(type_);
  stream.WriteBoolean(hasBadShape_);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekChamferTool(VekOzmStream& stream, short, short version) {
  double scale = 1, first, second;
  if (version >= 1) VekConnectTool::ReadScaleInfo(stream, scale);
  VekGeoQBRScaleManager* manager = nullptr;
  VekConnectTool::GetScaleManager(scale, manager);
  int type;
  stream.ReadDouble(first);
  stream.ReadDouble(second);
  stream.ReadLong(type);
  uchar hasBadShape = 0;
  if (version >= 2) stream.ReadBoolean(hasBadShape);
  const bool hasDistances = type == VekChamferD1D2ToolType || type == VekChamferApproxD1D2ToolType;
  if (manager && type != VekHoldCurveChamferA1ToolType) manager->ScaleDouble(first);
  if (manager && hasDistances) manager->ScaleDouble(second);
  auto* const tool = new VekChamferTool(nullptr, first, second, type);
  tool->SetScaleManager(manager);
  tool->SetBadShapeStaus(hasBadShape != 0);
  return tool;
}
static const VekReplayLoader loader("VekChamferTool", &VekLoadVekChamferTool);
