#pragma once

#include "VekForwarding.h"
#include "VekIOzmCurveUserParameterization.h"
#include "VekIOzmGeoOperatorImpl.h"
#include "pelmora/mass/VekCurveUserParameterization.h"

class VekIOzmCurveUserParameterizationImpl
    : public VekForwarding<VekIOzmCurveUserParameterizationImpl, VekIOzmCurveUserParameterization,
                           IID_VekIOzmCurveUserParameterization, VekCurveUserParameterization, VekIOzmGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  VekCurve* GetResult(VekCrvLimits& limits) override { return To(&Op::GetResult, limits); }
};
