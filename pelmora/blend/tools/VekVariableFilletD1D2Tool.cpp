#include "pelmora/blend/VekVariableFilletD1D2Tool.h"

#include "VekCompositeLaw.h"
#include "VekIdOf.h"
#include "VekMathFunctionX.h"
#include "VekSpineLaw.h"
#include "VekToolRecord.h"

VekVariableFilletD1D2Tool::VekVariableFilletD1D2Tool(VekSoftwareConfiguration* configuration, VekCurve* spine,
                                                     VekCompositeLaw* distance1, VekCompositeLaw* distance2,
                                                     VekCompositeLaw* mapping1, VekCompositeLaw* mapping2,
                                                     VekFilletVariousParameters* options)
    : VekConnectTool(configuration),
      spine_(spine),
      distances_{distance1, distance2},
      mappings_{mapping1, mapping2},
      options_(options) {
  if (!distance1 || !distance2 || !mapping1 || !mapping2) return;
  for (int i = 0; i < 2; ++i) laws_[i] = std::make_unique<VekSpineLaw>(spine, distances_[i], mappings_[i]);
}

VekVariableFilletD1D2Tool::~VekVariableFilletD1D2Tool() = default;

const VekMathFunctionX* VekVariableFilletD1D2Tool::GetDistanceFunction1() const {
  return laws_[0] ? laws_[0]->GetFunction() : nullptr;
}
const VekMathFunctionX* VekVariableFilletD1D2Tool::GetDistanceFunction2() const {
  return laws_[1] ? laws_[1]->GetFunction() : nullptr;
}

const VekString* VekVariableFilletD1D2Tool::GetOperatorId() { return VekIdOf<"VekVariableFilletD1D2Tool">(); }

void VekVariableFilletD1D2Tool::WriteInput(VekOzmStream& stream) {
  VekGeometry* const objects[5] = {distances_[0], distances_[1], mappings_[0], mappings_[1], spine_};
  stream.WriteGeometryZ9(objects, 5);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekVariableFilletD1D2Tool(VekOzmStream& stream, short, short) {
  VekToolGeometry record(stream, 5);
  if (!record.IsComplete()) return nullptr;
  VekCompositeLaw* laws[4];
  const char* const names[4] = {"VekVariableFilletD1D2Tool::Distance1", "VekVariableFilletD1D2Tool::Distance2",
                                "VekVariableFilletD1D2Tool::Mapping1", "VekVariableFilletD1D2Tool::Mapping2"};
  for (int i = 0; i < 4; ++i) laws[i] = record.GetLaw<VekCompositeLaw>(i, 1, 1, names[i]);
  return record.Finish(
      new VekVariableFilletD1D2Tool(nullptr, record.GetCurve(4), laws[0], laws[1], laws[2], laws[3], nullptr));
}
static const VekReplayLoader loader("VekVariableFilletD1D2Tool", &VekLoadVekVariableFilletD1D2Tool, 1);
