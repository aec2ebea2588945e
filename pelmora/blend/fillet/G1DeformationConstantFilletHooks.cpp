#include "G1DeformationConstantFilletHooks.h"

#include "VekArcInterpol.h"
#include "VekBlendArc.h"
#include "VekConstantFilletEquation.h"
#include "VekTolerance.h"

std::unique_ptr<VekConnectEquation> G1DeformationConstantFilletHooks::CreateEquation(const VekBlendSide* sides) const {
  return std::make_unique<VekConstantFilletEquation>(configuration_, sides, radius_, tolerance_);
}

std::unique_ptr<VekConnectInterpol> G1DeformationConstantFilletHooks::CreateInterpolator(
    const VekBlendSide* sides, VekConnectEquation& equation, const VekMathIntervalND& domain) const {
  return std::make_unique<VekArcInterpol>(configuration_, VekArcInterpol::kSurSur, VekBlendSides(sides[0], sides[1]),
                                          radius_, &equation, domain, kVekArcLengthError * tolerance_.Resolution(),
                                          kVekArcAngleError, tolerance_);
}
