#pragma once

#include "VekForwarding.h"
#include "VekIPGMExtrapolMultiSurface.h"
#include "pelmora/extension/VekExtrapolMultiSurface.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

class VekIPGMExtrapolMultiSurfaceImpl
    : public VekForwarding<VekIPGMExtrapolMultiSurfaceImpl, VekIPGMExtrapolMultiSurface,
                           IID_VekIPGMExtrapolMultiSurface, VekExtrapolMultiSurface, VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  uchar MultiSurfaceIsExtrapolated() override { return To(&Op::IsExtrapolated); }
};
