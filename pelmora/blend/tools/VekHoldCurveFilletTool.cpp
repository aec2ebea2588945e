/*
 * Makes the hold curve fillet tool, which takes nothing but a configuration, so its loader creates
 * it without asking the record for a value.
 */
#include "pelmora/blend/VekHoldCurveFilletTool.h"

#include "VekIdOf.h"
#include "VekToolRecord.h"

VekHoldCurveFilletTool::VekHoldCurveFilletTool(VekSoftwareConfiguration* configuration)
    : VekSectionTool(configuration) {}

VEK_CLASS_RECORD(VekHoldCurveFilletTool, VekConnectTool)

const VekString* VekHoldCurveFilletTool::GetOperatorId() { return VekIdOf<"VekHoldCurveFilletTool">(); }

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekHoldCurveFilletTool(VekOzmStream& stream, short, short) {
  return VekToolNumbers(stream, false).Finish(new VekHoldCurveFilletTool(nullptr));  // it has none
}
static const VekReplayLoader loader("VekHoldCurveFilletTool", &VekLoadVekHoldCurveFilletTool, 1);
