#include "VekFilletR1R2Cutter.h"

#include "VekBlendTwists.h"
#include "VekConnectEquation.h"
#include "VekFilletR1R2Interpol.h"
#include "VekGeoFactory.h"
#include "pelmora/blend/VekFilletR1R2Tool.h"

VekFilletR1R2Cutter::VekFilletR1R2Cutter(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         const VekConnectComputer& computer, const VekFilletR1R2Tool& tool)
    : VekConnectCutter(factory, configuration, computer), radii_{tool.GetRadius1(), tool.GetRadius2()} {}

std::unique_ptr<VekConnectInterpol> VekFilletR1R2Cutter::CreateInterpolator() const {
  return std::make_unique<VekFilletR1R2Interpol>(configuration_, computer_.GetSides(), radii_,
                                                 computer_.GetImplicitSystem(), computer_.GetDomain(),
                                                 GetAllowedLength(), kAngle, factory_->GetToleranceObject(), factory_);
}

void VekFilletR1R2Cutter::FinishArcs() {
  if (std::all_of(arcs_.begin(), arcs_.end(), [this](const VekBlendArc& arc) {
        return VekIsFoldedAllAlong(arc, computer_.GetLayout(), computer_.GetSides(), factory_->GetToleranceObject(),
                                   configuration_);
      }))
    arcs_.clear();
}
