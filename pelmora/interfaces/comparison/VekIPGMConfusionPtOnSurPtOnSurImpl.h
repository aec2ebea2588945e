#pragma once

#include "VekForwarding.h"
#include "VekIPGMConfusionPtOnSurPtOnSur.h"
#include "VekIPGMOperatorImpl.h"
#include "pelmora/comparison/VekConfusionPtOnSurPtOnSur.h"

class VekIPGMConfusionPtOnSurPtOnSurImpl
    : public VekForwarding<VekIPGMConfusionPtOnSurPtOnSurImpl, VekIPGMConfusionPtOnSurPtOnSur,
                           IID_VekIPGMConfusionPtOnSurPtOnSur, VekConfusionPtOnSurPtOnSur, VekIPGMOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  bool GetConfusion() const override { return To(&Op::GetConfusion); }
  void SetParams(const VekSurParam& first, const VekSurParam& second) override { To(&Op::SetParams, first, second); }
};
