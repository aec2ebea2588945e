#include "pelmora/blend/VekVariableCircleFilletTool.h"

#include "VekIdOf.h"
#include "VekLaw.h"
#include "VekMathFunctionX.h"
#include "VekSpineLaw.h"
#include "VekToolRecord.h"

VekVariableCircleFilletTool::VekVariableCircleFilletTool(VekSoftwareConfiguration* configuration, VekCurve* circleSpine,
                                                         VekCurve* radiusSpine, VekLaw* radius, VekLaw* mapping)
    : VekSectionTool(configuration),
      circleSpine_(circleSpine),
      radiusSpine_(radiusSpine),
      radius_(std::make_unique<VekSpineLaw>(radiusSpine, radius, mapping)) {}

VekVariableCircleFilletTool::~VekVariableCircleFilletTool() = default;

VekLaw* VekVariableCircleFilletTool::GetRadius() const { return radius_->GetValue(); }
VekLaw* VekVariableCircleFilletTool::GetMapping() const { return radius_->GetMapping(); }
const VekMathFunctionX* VekVariableCircleFilletTool::GetRadiusFunction() const { return radius_->GetFunction(); }

const VekString* VekVariableCircleFilletTool::GetOperatorId() { return VekIdOf<"VekVariableCircleFilletTool">(); }

void VekVariableCircleFilletTool::WriteInput(VekOzmStream& stream) {
  VekGeometry* const objects[4] = {GetRadius(), GetMapping(), circleSpine_, radiusSpine_};
  stream.WriteGeometryZ9(objects, 4);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekVariableCircleFilletTool(VekOzmStream& stream, short, short) {
  VekToolGeometry record(stream, 4);
  if (!record.IsComplete()) return nullptr;
  return record.Finish(
      new VekVariableCircleFilletTool(nullptr, record.GetCurve(2), record.GetCurve(3),
                                      record.GetLaw<VekLaw>(0, 1, 1, "VekVariableCircleFilletTool::Radius"),
                                      record.GetLaw<VekLaw>(1, 1, 1, "VekVariableCircleFilletTool::Mapping")));
}
static const VekReplayLoader loader("VekVariableCircleFilletTool", &VekLoadVekVariableCircleFilletTool, 1);
