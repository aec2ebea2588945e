#pragma once

#include "VekForwarding.h"
#include "VekIPGMOrientationLoop.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"
#include "pelmora/intersection/VekOrientationLoop.h"

class VekIPGMOrientationLoopImpl
    : public VekForwarding<VekIPGMOrientationLoopImpl, VekIPGMOrientationLoop, IID_VekIPGMOrientationLoop,
                           VekOrientationLoop, VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  int GetOrientation() const override { return To(&Op::GetOrientation); }
  double GetArea() const override { return To(&Op::GetArea); }
};
