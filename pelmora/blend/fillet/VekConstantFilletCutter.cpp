#include "VekConstantFilletCutter.h"

#include "VekConnectComputer.h"
#include "VekConnectEquation.h"
#include "VekConstantFilletInterpol.h"
#include "VekGeoFactory.h"

std::unique_ptr<VekConnectInterpol> VekConstantFilletCutter::CreateInterpolator() const {
  const VekBlendSide sides[2] = {computer_.GetSide(0), computer_.GetSide(1)};
  return std::make_unique<VekConstantFilletInterpol>(
      configuration_, computer_.GetLayout(), sides, radius_, computer_.GetImplicitSystem(), computer_.GetDomain(),
      kLengthPart * factory_->GetResolution(), kAngle, factory_->GetToleranceObject());
}
