#include "pelmora/blend/VekTritangentFilletTool.h"

#include "VekIdOf.h"
#include "VekToolRecord.h"

VekTritangentFilletTool::VekTritangentFilletTool(VekSoftwareConfiguration* configuration)
    : VekConnectTool(configuration) {}

VEK_CLASS_RECORD(VekTritangentFilletTool, VekConnectTool)

const VekString* VekTritangentFilletTool::GetOperatorId() { return VekIdOf<"VekTritangentFilletTool">(); }

void VekTritangentFilletTool::WriteInput(VekOzmStream& stream) { stream.WriteBoolean(hasDoubleCircle_); }

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekTritangentFilletTool(VekOzmStream& stream, short, short) {
  VekToolNumbers record(stream, false);
  const bool hasDoubleCircle = stream.Read<bool>();
  auto* const tool = new VekTritangentFilletTool(nullptr);
  if (hasDoubleCircle) tool->SetDoubleCircleProfile();
  return record.Finish(tool);
}
static const VekReplayLoader loader("VekTritangentFilletTool", &VekLoadVekTritangentFilletTool);
