#pragma once

#include "VekForwarding.h"
#include "VekIPGMCornerPCrvPCrv.h"
#include "VekIPGMOperatorImpl.h"
#include "pelmora/construction/VekCornerPCrvPCrv.h"

class VekIPGMCornerPCrvPCrvImpl
    : public VekForwarding<VekIPGMCornerPCrvPCrvImpl, VekIPGMCornerPCrvPCrv, IID_VekIPGMCornerPCrvPCrv,
                           VekCornerPCrvPCrv, VekIPGMOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  int GetNumberOfCorners() const override { return To(&Op::GetNumberOfCorners); }
  void BeginningCorner() override { To(&Op::BeginningCorner); }
  bool NextCorner() override { return To(&Op::NextCorner); }
  VekPointOnCurve* GetPointOnPCurve(const VekPCurve* curve) override { return To(&Op::GetPointOnPCurve, curve); }
  VekPCurve* GetCircle() override { return To(&Op::GetCircle); }
  VekCurve* GetCircleCurve() override { return To(&Op::GetCircleCurve); }
  void SetLimits(const VekPCurve* curve, const VekCrvLimits& limits) override {
    Call([&](Op& op) { op.SetLimits(curve, limits); });
  }
  void SetLimits(const VekCrvLimits& first, const VekCrvLimits& second) override {
    Call([&](Op& op) { op.SetLimits(first, second); });
  }
  bool HasConfusion() const override { return To(&Op::HasConfusion); }
  void SetKeepTooShortCircle() override { To(&Op::SetKeepTooShortCircle); }
};
