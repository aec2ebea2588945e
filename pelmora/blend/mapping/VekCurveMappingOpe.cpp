/*
 * Feeds an explicit marching computer with points of a surface curve, carried over by the tool.
 * The constructor turns the input into a function of the curve parameter, which evaluates the
 * curve and its derivative and hands both to Carry. SetupDomain then cuts the base class's domain
 * down to the outgoing mapping's limits.
 */
#include "VekCurveMappingOpe.h"

#include <algorithm>

#include "VekConnectSupport.h"
#include "VekMathVector2D.h"
#include "VekPCurve.h"
#include "pelmora/blend/VekCurveMappingOpeTool.h"
#include "pelmora/blend/VekSurTo2DMapping.h"
#include "pelmora/framework/VekRaiseInput.h"

static VekExplicitComputer::Places CarryCurve(const VekBlendInput& input) {
  const auto& tool = *static_cast<const VekCurveMappingOpeTool*>(input.tool);
  const auto* const curve = dynamic_cast<const VekPCurve*>(input.supports[0].curve);
  if (!curve || !tool.GetMappingIn() || !tool.GetMappingOut())
    VekRaiseInput(VekGeoOpeInputError::FailingCreation, "VekCurveMappingOpe");
  // The returned function keeps the tool by reference and the curve by pointer, so both must
  // outlive the computer.
  return [&tool, curve](double t, double* uv, double* duv) {
    VekSurParam place;
    VekMathVector2D along;
    curve->EvalUV(curve->CreateParam(t), VekCrvEvalCommand::EvalUpToFirstDerivative, &place, &along);
    const double from[2] = {place.GetParamU(), place.GetParamV()}, way[2] = {along.GetX(), along.GetY()};
    return tool.Carry(from, way, uv, duv);
  };
}

VekCurveMappingOpe::VekCurveMappingOpe(const VekBlendInput& input) : VekExplicitComputer(input, CarryCurve(input)) {}

void VekCurveMappingOpe::SetupDomain() {
  VekExplicitComputer::SetupDomain();
  VekSurLimits limits;
  static_cast<const VekCurveMappingOpeTool*>(tool_)->GetMappingOut()->GetReferenceLimits(limits);
  double low[2], high[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  for (VekMathIntervalND* const domain : {&domain_, &extendedDomain_})
    for (int k = 0; k < 2; ++k) {
      // An intersection: a range of 0 to 10 with limits 2 to 8 becomes 2 to 8. The extended domain
      // is cut too, so it keeps no margin past the mapping.
      domain->SetMin(k + 1, std::max(domain->GetMin(k + 1), low[k]));
      domain->SetMax(k + 1, std::min(domain->GetMax(k + 1), high[k]));
    }
}
