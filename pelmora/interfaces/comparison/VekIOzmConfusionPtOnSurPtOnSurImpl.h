#pragma once

#include "VekForwarding.h"
#include "VekIOzmConfusionPtOnSurPtOnSur.h"
#include "VekIOzmOperatorImpl.h"
#include "pelmora/comparison/VekConfusionPtOnSurPtOnSur.h"

class VekIOzmConfusionPtOnSurPtOnSurImpl
    : public VekForwarding<VekIOzmConfusionPtOnSurPtOnSurImpl, VekIOzmConfusionPtOnSurPtOnSur,
                           IID_VekIOzmConfusionPtOnSurPtOnSur, VekConfusionPtOnSurPtOnSur, VekIOzmOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  bool GetConfusion() const override { return To(&Op::GetConfusion); }
};
