/*
 * Wraps a radius law, a mapping law and a spine curve into one VekSpineLaw, from which the getters
 * read both laws back. WriteInput and the loader at the end are two halves of one format, through
 * which a tool is stored and rebuilt.
 */
#include "pelmora/blend/VekVariableSweepCircleTool.h"

#include "VekIdOf.h"
#include "VekLaw.h"
#include "VekMathFunctionX.h"
#include "VekSpineLaw.h"
#include "VekToolRecord.h"

VekVariableSweepCircleTool::VekVariableSweepCircleTool(VekSoftwareConfiguration* configuration, VekCurve* radiusSpine,
                                                       VekLaw* radius, VekLaw* mapping)
    : VekConnectTool(configuration),
      radiusSpine_(radiusSpine),
      radius_(std::make_unique<VekSpineLaw>(radiusSpine, radius, mapping)) {}

VekVariableSweepCircleTool::~VekVariableSweepCircleTool() = default;

VekLaw* VekVariableSweepCircleTool::GetRadius() const { return radius_->GetValue(); }
VekLaw* VekVariableSweepCircleTool::GetMapping() const { return radius_->GetMapping(); }
const VekMathFunctionX* VekVariableSweepCircleTool::GetRadiusFunction() const { return radius_->GetFunction(); }

const VekString* VekVariableSweepCircleTool::GetOperatorId() { return VekIdOf<"VekVariableSweepCircleTool">(); }

void VekVariableSweepCircleTool::WriteInput(VekOzmStream& stream) {
  // The loader fetches these by index, the laws at 0 and 1 and the curve at 2, so any change of
  // order must be made in both places.
  VekGeometry* const objects[3] = {GetRadius(), GetMapping(), radiusSpine_};
  stream.WriteGeometryZ9(objects, 3);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekVariableSweepCircleTool(VekOzmStream& stream, short, short) {
  VekToolGeometry record(stream, 3);
  // An incomplete record gives null before a tool is created.
  if (!record.IsComplete()) return nullptr;
  // The rebuilt tool is constructed with a null configuration.
  return record.Finish(new VekVariableSweepCircleTool(
      nullptr, record.GetCurve(2), record.GetLaw<VekLaw>(0, 1, 1, "VekVariableSweepCircleTool::Radius"),
      record.GetLaw<VekLaw>(1, 1, 1, "VekVariableSweepCircleTool::Mapping")));
}
static const VekReplayLoader loader("VekVariableSweepCircleTool", &VekLoadVekVariableSweepCircleTool, 1);
