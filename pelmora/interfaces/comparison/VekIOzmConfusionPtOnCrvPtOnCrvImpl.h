#pragma once

#include "VekForwarding.h"
#include "VekIOzmConfusionPtOnCrvPtOnCrv.h"
#include "VekIOzmOperatorImpl.h"
#include "pelmora/comparison/VekConfusionPtOnCrvPtOnCrv.h"

class VekIOzmConfusionPtOnCrvPtOnCrvImpl
    : public VekForwarding<VekIOzmConfusionPtOnCrvPtOnCrvImpl, VekIOzmConfusionPtOnCrvPtOnCrv,
                           IID_VekIOzmConfusionPtOnCrvPtOnCrv, VekConfusionPtOnCrvPtOnCrv, VekIOzmOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  bool GetConfusion() const override { return To(&Op::GetConfusion); }
};
