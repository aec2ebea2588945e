#pragma once

#include "VekForwarding.h"
#include "VekIPGMConfusionPtOnCrvPtOnCrv.h"
#include "VekIPGMOperatorImpl.h"
#include "pelmora/comparison/VekConfusionPtOnCrvPtOnCrv.h"

class VekIPGMConfusionPtOnCrvPtOnCrvImpl
    : public VekForwarding<VekIPGMConfusionPtOnCrvPtOnCrvImpl, VekIPGMConfusionPtOnCrvPtOnCrv,
                           IID_VekIPGMConfusionPtOnCrvPtOnCrv, VekConfusionPtOnCrvPtOnCrv, VekIPGMOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  bool GetConfusion() const override { return To(&Op::GetConfusion); }
  void SetParams(const VekCrvParam& first, const VekCrvParam& second) override { To(&Op::SetParams, first, second); }
};
