#include "pelmora/blend/VekTritangentFilletTool.h"

#include "VekIdOf.h"
#include "VekToolRecord.h"

VekTritangentFilletTool::VekTritangentFilletTool(VekSoftwareConfiguration* configuration)
    : VekConnectTool(configuration) {}

const VekOzmVirtualMetaClass& VekTritangentFilletTool::StaticMetaClass() {
  static const VekOzmVirtualMetaClass record("VekTritangentFilletTool", &VekConnectTool::StaticMetaClass());
  return record;
}

const VekOzmVirtualMetaClass& VekTritangentFilletTool::GetMetaClass() const { return StaticMetaClass(); }

const VekString* VekTritangentFilletTool::GetOperatorId() { return VekIdOf<"VekTritangentFilletTool">(); }

void VekTritangentFilletTool::WriteInput(VekOzmStream& stream) { stream.WriteBoolean(hasDoubleCircle_); }

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekTritangentFilletTool(VekOzmStream& stream, short, short) {
  VekToolNumbers record(stream, false);
  uchar hasDoubleCircle;
  stream.ReadBoolean(hasDoubleCircle);
  auto* const tool = new VekTritangentFilletTool(nullptr);
  if (hasDoubleCircle) tool->SetDoubleCircleProfile();
  return record.Finish(tool);
}
static const VekReplayLoader loader("VekTritangentFilletTool", &VekLoadVekTritangentFilletTool);
