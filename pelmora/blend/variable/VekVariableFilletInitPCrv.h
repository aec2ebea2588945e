#pragma once

#include "VekBlendSide.h"
#include "VekConnectInit.h"
#include "VekMathIntervalND.h"
#include "VekSurLimits.h"
#include "VekVariableFilletInitPCrvSystem.h"

// Starts of a variable fillet with a contact on a given line of one support. Points (u, v, t, w): the parameters on the
// other support, that of the line, and that of the spine.
class VekVariableFilletInitPCrv : public VekConnectInit {
 public:
  // `first`: the support on which the contact is free, within the limits. The spine counts within its limits.
  VekVariableFilletInitPCrv(VekSoftwareConfiguration* configuration, const VekBlendSide& first,
                            const VekSurLimits& limits, const VekBlendSide& second, const VekVariableFilletTool& tool);

  void SetLine(const VekSupportLine& onSecond) override;
  void Run() override;
  bool Reconverge(double* x) override;

 private:
  VekVariableFilletInitPCrvSystem system_;
  VekMathIntervalND domain_;
};
