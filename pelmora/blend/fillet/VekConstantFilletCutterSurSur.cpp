/*
 * Builds the interpolator of a fillet between two surfaces on the computer's own equation, from
 * which it also takes the sides.
 */
#include "VekConstantFilletCutterSurSur.h"

#include "VekConnectComputer.h"
#include "VekConstantFilletEquation.h"
#include "VekConstantFilletInterpol.h"
#include "VekGeoFactory.h"

std::unique_ptr<VekConnectInterpol> VekConstantFilletCutterSurSur::CreateInterpolator() const {
  // The cast is not checked at run time: the system must be a VekConstantFilletEquation.
  auto* const equation = static_cast<VekConstantFilletEquation*>(computer_.GetImplicitSystem());
  return std::make_unique<VekConstantFilletInterpol>(configuration_, equation->GetSides(), radius_, equation,
                                                     computer_.GetDomain(), kLengthPart * factory_->GetResolution(),
                                                     kAngle, factory_->GetToleranceObject());
}
