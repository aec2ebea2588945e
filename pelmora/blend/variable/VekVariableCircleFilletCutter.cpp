/*
 * Lets a given point replace a section across a spine only where the section is nearly closed
 * though the law still asks for a radius.
 */
#include "VekVariableCircleFilletCutter.h"

#include "VekBlendLayout.h"
#include "VekGeoFactory.h"
#include "VekMathFunctionX.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekVariableCircleFilletTool.h"

VekConnectCutter::PointingWays VekVariableCircleFilletCutter::FindPointingWays(const double* nearestRow) const {
  // The unknown of the radius spine comes right after that of the circle spine.
  const double onRadiusSpine = pointing_.objective[size_t(computer_.GetLayout().spine) + 1];
  return {.byInsertion = IsNearlyClosed(nearestRow) && GetTool<VekVariableCircleFilletTool>().GetRadiusFunction()->Eval(
                                                           onRadiusSpine) > factory_->GetToleranceObject().Epsg()};
}
