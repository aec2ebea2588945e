#pragma once

#include "VekForwarding.h"
#include "VekIPGMTryConfusionCrvCrv.h"
#include "pelmora/comparison/VekTryConfusionCrvCrv.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

class VekIPGMTryConfusionCrvCrvImpl
    : public VekForwarding<VekIPGMTryConfusionCrvCrvImpl, VekIPGMTryConfusionCrvCrv, IID_VekIPGMTryConfusionCrvCrv,
                           VekTryConfusionCrvCrv, VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  void Run2() override { To(&Op::Run2); }
  void BeginningConfusion() override { To(&Op::BeginningConfusion); }
  bool GetConfusion() const override { return To(&Op::GetConfusion); }
  bool NextConfusion() override { return To(&Op::NextConfusion); }
  VekEdgeCurve* GetEdgeCurve() override {
    return Call([&](Op& op) { return op.GetEdgeCurve(); });
  }
  VekEdgeCurve* GetEdgeCurve(VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end) override {
    return Call([&](Op& op) { return op.GetEdgeCurve(start, end); });
  }
  void GetConfusionLimits(const VekCurve* curve, VekCrvLimits& limits) override {
    Call([&](Op& op) { op.GetConfusionLimits(curve, limits); });
  }
  void GetConfusionLimits(const VekCurve* curve, VekCrvParam& start, VekCrvParam& end) override {
    Call([&](Op& op) { op.GetConfusionLimits(curve, start, end); });
  }
  void GetFirstConfusionParam(VekCrvParam& on1, VekCrvParam& on2) override {
    To(&Op::GetFirstConfusionParam, on1, on2);
  }
  void GetSecondConfusionParam(VekCrvParam& on1, VekCrvParam& on2) override {
    To(&Op::GetSecondConfusionParam, on1, on2);
  }
  void SetParamIncl(const VekCrvParam* on1, const VekCrvParam (*on2)[2], const int* counts, int n) override {
    To(&Op::SetParamIncl, on1, on2, counts, n);
  }
  void SetDetectInvalidMergedCurve() override { To(&Op::SetDetectInvalidMergedCurve); }
  void SetStableRefCurve(unsigned char isOn) override { To(&Op::SetStableRefCurve, isOn); }
};
