#pragma once

#include "VekForwarding.h"
#include "VekIPGMExtrapolCurve.h"
#include "pelmora/extension/VekExtrapolCurve.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

class VekIPGMExtrapolCurveImpl
    : public VekForwarding<VekIPGMExtrapolCurveImpl, VekIPGMExtrapolCurve, IID_VekIPGMExtrapolCurve, VekExtrapolCurve,
                           VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  VekCurve* GetResult() override { return To(&Op::GetResult); }
  void AllowLargeGapInEC(VekEdgeCurveTransientExtrapolManager* manager) override {
    To(&Op::AllowLargeGapInEC, manager);
  }
};
