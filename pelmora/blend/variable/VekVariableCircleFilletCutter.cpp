#include "VekVariableCircleFilletCutter.h"

#include "VekBlendLayout.h"
#include "VekGeoFactory.h"
#include "VekMathFunctionX.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekVariableCircleFilletTool.h"

VekConnectCutter::PointingWays VekVariableCircleFilletCutter::FindPointingWays(const double* nearestRow) const {
  const VekBlendLayout& layout = computer_.GetLayout();
  const double width =
      (VekMathVector(nearestRow + layout.contacts[0].point) - VekMathVector(nearestRow + layout.contacts[1].point))
          .Norm();
  const double onRadiusSpine = pointing_.objective[size_t(layout.spine) + 1];
  return {.byInsertion = width < kNearlyClosed * factory_->GetResolution() &&
                         fillet_.GetRadiusFunction()->Eval(onRadiusSpine) > factory_->GetToleranceObject().Epsg()};
}
