#include "pelmora/blend/VekVariableChordalFilletTool.h"

#include "VekIdOf.h"
#include "VekLaw.h"
#include "VekMathFunctionX.h"
#include "VekOzmnull.h"
#include "VekSpineLaw.h"
#include "VekToolRecord.h"

VekVariableChordalFilletTool::VekVariableChordalFilletTool(VekSoftwareConfiguration* configuration, VekCurve* spine,
                                                           VekLaw* chord, VekLaw* mapping)
    : VekSectionTool(configuration),
      spine_(chord && mapping ? spine : nullptr),
      chord_(chord && mapping ? std::make_unique<VekSpineLaw>(spine, chord, mapping)
                              : std::make_unique<VekSpineLaw>(nullptr, nullptr, nullptr)) {
  if (!chord || !mapping) VekOzmnull();
}

VekVariableChordalFilletTool::~VekVariableChordalFilletTool() = default;

VEK_CLASS_RECORD(VekVariableChordalFilletTool, VekConnectTool)

VekLaw* VekVariableChordalFilletTool::GetChord() const { return chord_->GetValue(); }
VekLaw* VekVariableChordalFilletTool::GetMapping() const { return chord_->GetMapping(); }
const VekMathFunctionX* VekVariableChordalFilletTool::GetChordFunction() const { return chord_->GetFunction(); }

bool VekVariableChordalFilletTool::IsToolConstantAtPoint(double t) const {
  return chord_->IsConstantAt(t, [this](const VekMathPolynomX* p) { return IsPolynomialConstant(p); });
}

bool VekVariableChordalFilletTool::IsToolConstantOnDomain(double& t0, double& t1) const {
  return chord_->IsConstantOn(t0, t1, [this](const VekMathPolynomX* p) { return IsPolynomialConstant(p); });
}

const VekString* VekVariableChordalFilletTool::GetOperatorId() { return VekIdOf<"VekVariableChordalFilletTool">(); }

void VekVariableChordalFilletTool::WriteInput(VekOzmStream& stream) {
  VekGeometry* const objects[3] = {GetChord(), GetMapping(), spine_};
  stream.WriteGeometryZ9(objects, 3);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekVariableChordalFilletTool(VekOzmStream& stream, short, short) {
  VekToolGeometry record(stream, 3);
  if (!record.IsComplete()) return nullptr;
  return record.Finish(new VekVariableChordalFilletTool(
      nullptr, record.GetCurve(2), record.GetLaw<VekLaw>(0, 1, 1, "VekVariableChordalFilletTool::Radius"),
      record.GetLaw<VekLaw>(1, 1, 1, "VekVariableChordalFilletTool::Mapping")));
}
static const VekReplayLoader loader("VekVariableChordalFilletTool", &VekLoadVekVariableChordalFilletTool, 1);
