#include "VekFilletR1R2Computer.h"

#include "VekConnectSupport.h"
#include "VekConstantFilletEquationR1R2.h"
#include "VekConstantFilletInit.h"
#include "VekConstantFilletInitPlnPln.h"
#include "VekFilletR1R2Interpol.h"
#include "pelmora/blend/VekFilletR1R2Tool.h"

VekFilletR1R2Computer::VekFilletR1R2Computer(const VekBlendInput& input)
    : VekFilletComputer(VekFilletR1R2Interpol::kLayout, input,
                        static_cast<const VekFilletR1R2Tool*>(input.tool)->GetRadius1(),
                        static_cast<const VekFilletR1R2Tool*>(input.tool)->GetRadius2()) {}

std::unique_ptr<VekConnectEquation> VekFilletR1R2Computer::CreateEquation(double part) const {
  return std::make_unique<VekConstantFilletEquationR1R2>(configuration_, sides_.begin(), part * radii_[0],
                                                         part * radii_[1], tolerance_);
}

std::unique_ptr<VekConnectInit> VekFilletR1R2Computer::CreateBorderInit(int free, const VekSurLimits& limits) const {
  return std::make_unique<VekConstantFilletInit>(configuration_, sides_[free], limits, sides_[1 - free], radii_[free],
                                                 radii_[1 - free]);
}

bool VekFilletR1R2Computer::ComputeDirectInit(const VekSurLimits* limits, VekMathSetOfPointsND& starts) const {
  if (areMeetingPlanes_)
    VekConstantFilletInitPlnPln(sides_[0], sides_[1], radii_[0], radii_[1]).ComputeInit(limits, starts);
  return areMeetingPlanes_;
}
