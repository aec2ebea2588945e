#pragma once

#include "VekForwarding.h"
#include "VekIPGMCurveCurvilinearParameterization.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"
#include "pelmora/mass/VekCurveCurvilinearParameterization.h"

class VekIPGMCurveCurvilinearParameterizationImpl
    : public VekForwarding<VekIPGMCurveCurvilinearParameterizationImpl, VekIPGMCurveCurvilinearParameterization,
                           IID_VekIPGMCurveCurvilinearParameterization, VekCurveCurvilinearParameterization,
                           VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  VekCurve* GetResult(VekCrvLimits& limits) override { return To(&Op::GetResult, limits); }
};
