#pragma once

#include "VekForwarding.h"
#include "VekIPGMDistanceMinPtCrv.h"
#include "VekIPGMOperatorImpl.h"
#include "pelmora/distance/VekDistanceMinPtCrv.h"

class VekIPGMDistanceMinPtCrvImpl
    : public VekForwarding<VekIPGMDistanceMinPtCrvImpl, VekIPGMDistanceMinPtCrv, IID_VekIPGMDistanceMinPtCrv,
                           VekDistanceMinPtCrv, VekIPGMOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  double GetDistance() override { return To(&Op::GetDistance); }
  VekCrvParam GetParam() override {
    return Call([&](Op& op) { return op.GetParam(); });
  }
  VekPointOnCurve* GetPointOnCurve() override { return To(&Op::GetPointOnCurve); }
  double GetMultiFormParam() override { return To(&Op::GetMultiFormParam); }
  void SetLimits(const VekCrvLimits& limits) override { To(&Op::SetLimits, limits); }
  void SetPoint(const VekMathPoint& point) override { To(&Op::SetPoint, point); }
  void SetMaxDistance(double distance) override { To(&Op::SetMaxDistance, distance); }
  void SetPointWithInit(const VekMathPoint& point, const VekCrvParam& start) override {
    To(&Op::SetPointWithInit, point, start);
  }
  bool IsSolution() override { return To(&Op::IsSolution); }
};
