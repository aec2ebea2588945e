#include "VekFilletR1R2Cutter.h"

#include <algorithm>

#include "VekBlendTwists.h"
#include "VekConnectEquation.h"
#include "VekFilletR1R2Interpol.h"
#include "VekGeoFactory.h"
#include "pelmora/blend/VekFilletR1R2Tool.h"

double VekFilletR1R2Cutter::GetSectionSize() const {
  const auto& fillet = GetTool<VekFilletR1R2Tool>();
  return std::min(fillet.GetRadius1(), fillet.GetRadius2());
}

std::unique_ptr<VekConnectInterpol> VekFilletR1R2Cutter::CreateInterpolator() const {
  return std::make_unique<VekFilletR1R2Interpol>(
      configuration_, computer_.GetSides(), GetTool<VekFilletR1R2Tool>(), computer_.GetImplicitSystem(),
      computer_.GetDomain(), GetAllowedLength(), kVekArcAngleError, factory_->GetToleranceObject(), factory_);
}

void VekFilletR1R2Cutter::FinishArcs() {
  if (std::all_of(arcs_.begin(), arcs_.end(), [this](const VekBlendArc& arc) {
        return VekIsFoldedAllAlong(arc, computer_.GetLayout(), computer_.GetSides(), factory_->GetToleranceObject(),
                                   configuration_);
      }))
    arcs_.clear();
}
