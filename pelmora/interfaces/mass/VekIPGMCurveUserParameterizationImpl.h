#pragma once

#include "VekForwarding.h"
#include "VekIPGMCurveUserParameterization.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"
#include "pelmora/mass/VekCurveUserParameterization.h"

class VekIPGMCurveUserParameterizationImpl
    : public VekForwarding<VekIPGMCurveUserParameterizationImpl, VekIPGMCurveUserParameterization,
                           IID_VekIPGMCurveUserParameterization, VekCurveUserParameterization, VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  VekCurve* GetResult(VekCrvLimits& limits) override { return To(&Op::GetResult, limits); }
};
