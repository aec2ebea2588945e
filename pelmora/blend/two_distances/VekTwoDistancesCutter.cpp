/*
 * Sets up the interpolation of rows with corners from what the computer holds, and takes the
 * computer's reach as the section size.
 */
#include "VekTwoDistancesCutter.h"

#include "VekCornerInterpol.h"
#include "VekGeoFactory.h"

std::unique_ptr<VekConnectInterpol> VekTwoDistancesCutter::CreateInterpolator() const {
  return std::make_unique<VekCornerInterpol>(configuration_, computer_.GetLayout(), computer_.GetSides(),
                                             computer_.GetImplicitSystem(), computer_.GetDomain(), GetAllowedLength(),
                                             kVekArcAngleError, factory_->GetToleranceObject());
}

// Half the sum of both largest distances: 4 and 6 give 5.
double VekTwoDistancesCutter::GetSectionSize() const { return computer_.GetReach(); }
