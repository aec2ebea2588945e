#pragma once

#include "VekFilletInit.h"

class VekVariableFilletTool;

// Starts of a variable fillet in the section through one place of its spine, to which the radius belongs.
class VekVariableFilletInit : public VekFilletInit {
 public:
  VekVariableFilletInit(VekSoftwareConfiguration* configuration, const VekBlendSide& first,
                        const VekSurLimits& firstLimits, const VekBlendSide& second, const VekSurLimits& secondLimits,
                        double spineParam, const VekVariableFilletTool& tool)
      : VekFilletInit(configuration, first, firstLimits, second, secondLimits), spineParam_(spineParam), tool_(tool) {}

 protected:
  std::unique_ptr<VekMathSystem> CreateInitSystem() const override;

 private:
  const double spineParam_;
  const VekVariableFilletTool& tool_;
};
