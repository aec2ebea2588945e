#pragma once

#include "VekForwarding.h"
#include "VekIPGMPositionPtLoop.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"
#include "pelmora/intersection/VekPositionPtLoop.h"

class VekIPGMPositionPtLoopImpl
    : public VekForwarding<VekIPGMPositionPtLoopImpl, VekIPGMPositionPtLoop, IID_VekIPGMPositionPtLoop,
                           VekPositionPtLoop, VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  void SetBoxUV(const VekSurLimits& box) override { To(&Op::SetBoxUV, box); }
  int GetPosition() const override { return To(&Op::GetPosition); }
  int GetPositionOnFrontier(int& index, VekCrvParam& param) const override {
    return To(&Op::GetPositionOnFrontier, index, param);
  }
  int GetPositionOnFrontiers(int indexes[2], VekCrvParam params[2]) const override {
    return To(&Op::GetPositionOnFrontiers, indexes, params);
  }
  unsigned char IsInGap() const override { return To(&Op::IsInGap); }
  unsigned char IsInVertex() const override { return To(&Op::IsInVertex); }
  int GetOrientation() const override { return To(&Op::GetOrientation); }
  void SetSurParam(const VekSurParam& place) override { To(&Op::SetSurParam, place); }
  void SetTolerance(const double& tolerance) override { To(&Op::SetTolerance, tolerance); }
  void SetMultiRunOptimization(unsigned char isOn) override { To(&Op::SetMultiRunOptimization, isOn); }
};
