#pragma once

#include "VekForwarding.h"
#include "VekIPGMDesextrapolator.h"
#include "pelmora/extension/VekDesextrapolator.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

class VekIPGMDesextrapolatorImpl
    : public VekForwarding<VekIPGMDesextrapolatorImpl, VekIPGMDesextrapolator, IID_VekIPGMDesextrapolator,
                           VekDesextrapolator, VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  VekGeometry* GetResult() override { return To(&Op::GetResult); }
  void AdjustLimits() override { To(&Op::AdjustLimits); }
};
