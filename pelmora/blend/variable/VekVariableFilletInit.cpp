/*
 * Builds the system that is solved for starting sections at one fixed spine parameter. Place and
 * radius are evaluated once, here, so they stay constant during the solve. Without a spine or a
 * law the result is null.
 */
#include "VekVariableFilletInit.h"

#include "VekCurve.h"
#include "VekMathFunctionX.h"
#include "VekSurface.h"
#include "VekVariableFilletInitSystem.h"
#include "pelmora/blend/VekVariableFilletTool.h"

std::unique_ptr<VekMathSystem> VekVariableFilletInit::CreateInitSystem() const {
  const VekCurve* const spine = tool_.GetSpine();
  const VekMathFunctionX* const radius = tool_.GetRadiusFunction();
  if (!spine || !radius) return nullptr;
  return std::make_unique<VekVariableFilletInitSystem>(
      configuration_, sides_[0], sides_[1], spine->EvalPoint(spine->CreateParam(spineParam_)) - VekMathPoint(),
      radius->Eval(spineParam_), sides_[0].GetSurface()->GetToleranceObject());
}
