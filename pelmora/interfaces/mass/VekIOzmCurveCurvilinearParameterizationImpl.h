#pragma once

#include "VekForwarding.h"
#include "VekIOzmCurveCurvilinearParameterization.h"
#include "VekIOzmGeoOperatorImpl.h"
#include "pelmora/mass/VekCurveCurvilinearParameterization.h"

class VekIOzmCurveCurvilinearParameterizationImpl
    : public VekForwarding<VekIOzmCurveCurvilinearParameterizationImpl, VekIOzmCurveCurvilinearParameterization,
                           IID_VekIOzmCurveCurvilinearParameterization, VekCurveCurvilinearParameterization,
                           VekIOzmGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  VekCurve* GetResult(VekCrvLimits& limits) override { return To(&Op::GetResult, limits); }
};
