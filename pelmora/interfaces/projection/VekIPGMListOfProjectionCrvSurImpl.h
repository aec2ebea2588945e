#pragma once

#include "VekForwarding.h"
#include "VekIPGMListOfProjectionCrvSur.h"
#include "VekIPGMOperatorImpl.h"
#include "pelmora/projection/VekListOfProjectionCrvSur.h"

class VekIPGMListOfProjectionCrvSurImpl
    : public VekForwarding<VekIPGMListOfProjectionCrvSurImpl, VekIPGMListOfProjectionCrvSur,
                           IID_VekIPGMListOfProjectionCrvSur, VekListOfProjectionCrvSur, VekIPGMOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  int GetResult(VekListPtrVekPCurve**& lists) override { return To(&Op::GetResult, lists); }
  void SetMaxDistance(double distance) override { To(&Op::SetMaxDistance, distance); }
  double GetMaxDistance(int& curve, int& surface) override {
    return Call([&](Op& op) { return op.GetMaxDistance(curve, surface); });
  }
  double GetMaxDistance(int& curve) override {
    return Call([&](Op& op) { return op.GetMaxDistance(curve); });
  }
  double GetMaxDistance() override {
    return Call([&](Op& op) { return op.GetMaxDistance(); });
  }
};
