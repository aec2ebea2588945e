#pragma once

#include "VekForwarding.h"
#include "VekIPGMDeviationLnCrv.h"
#include "pelmora/comparison/VekDeviationLnCrv.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

class VekIPGMDeviationLnCrvImpl
    : public VekForwarding<VekIPGMDeviationLnCrvImpl, VekIPGMDeviationLnCrv, IID_VekIPGMDeviationLnCrv,
                           VekDeviationLnCrv, VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  void SetLimits(const VekCrvLimits& limits) override { To(&Op::SetLimits, limits); }
  double GetDistance() const override { return To(&Op::GetDistance); }
  void GetParam(VekCrvParam& param) const override { To(&Op::GetParam, param); }
};
