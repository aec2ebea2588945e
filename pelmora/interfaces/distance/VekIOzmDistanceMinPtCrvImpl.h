#pragma once

#include "VekForwarding.h"
#include "VekIOzmDistanceMinPtCrv.h"
#include "VekIOzmOperatorImpl.h"
#include "pelmora/distance/VekDistanceMinPtCrv.h"

class VekIOzmDistanceMinPtCrvImpl
    : public VekForwarding<VekIOzmDistanceMinPtCrvImpl, VekIOzmDistanceMinPtCrv, IID_VekIOzmDistanceMinPtCrv,
                           VekDistanceMinPtCrv, VekIOzmOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  double GetDistance() override { return To(&Op::GetDistance); }
  VekCrvParam GetParam() override {
    return Call([&](Op& op) { return op.GetParam(); });
  }
  VekPointOnCurve* GetPointOnCurve() override { return To(&Op::GetPointOnCurve); }
  void SetLimits(const VekCrvLimits& limits) override { To(&Op::SetLimits, limits); }
  void SetPoint(const VekMathPoint& point) override { To(&Op::SetPoint, point); }
};
