/*
 * Keeps the spine curve of a circle fillet and takes it through a record. The record has one
 * geometry and no numbers, so neither side handles scale information.
 */
#include "pelmora/blend/VekHoldCurveCircleFilletTool.h"

#include "VekIdOf.h"
#include "VekToolRecord.h"

VekHoldCurveCircleFilletTool::VekHoldCurveCircleFilletTool(VekSoftwareConfiguration* configuration,
                                                           VekCurve* circleSpine)
    : VekConnectTool(configuration), circleSpine_(circleSpine) {}

int VekHoldCurveCircleFilletTool::GetCutterDimension(CutterType type) const {
  return type == CutterCrvSur ? 20 : type == CutterCrvCrv ? 14 : 0;
}

const VekString* VekHoldCurveCircleFilletTool::GetOperatorId() { return VekIdOf<"VekHoldCurveCircleFilletTool">(); }

void VekHoldCurveCircleFilletTool::WriteInput(VekOzmStream& stream) {
  // The stream wants the address of a VekGeometry pointer, and that of a VekCurve pointer does not
  // convert to it, hence the copy.
  VekGeometry* const spine = circleSpine_;
  stream.WriteGeometryZ9(&spine, 1);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekHoldCurveCircleFilletTool(VekOzmStream& stream, short, short) {
  VekToolGeometry record(stream, 1);
  // Without its curve the tool is not made, and the caller gets null.
  if (!record.IsComplete()) return nullptr;
  return record.Finish(new VekHoldCurveCircleFilletTool(nullptr, record.GetCurve(0)));
}
static const VekReplayLoader loader("VekHoldCurveCircleFilletTool", &VekLoadVekHoldCurveCircleFilletTool, 1);
