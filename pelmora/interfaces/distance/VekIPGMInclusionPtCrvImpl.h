#pragma once

#include "VekForwarding.h"
#include "VekIPGMInclusionPtCrv.h"
#include "VekIPGMOperatorImpl.h"
#include "pelmora/distance/VekInclusionPtCrv.h"

class VekIPGMInclusionPtCrvImpl
    : public VekForwarding<VekIPGMInclusionPtCrvImpl, VekIPGMInclusionPtCrv, IID_VekIPGMInclusionPtCrv,
                           VekInclusionPtCrv, VekIPGMOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  int GetNumberOfPoints() override { return To(&Op::GetNumberOfPoints); }
  void BeginningPoint() override { To(&Op::BeginningPoint); }
  bool NextPoint() override { return To(&Op::NextPoint); }
  VekPointOnEdgeCurve* GetPointOnEdgeCurve() override { return To(&Op::GetPointOnEdgeCurve); }
  VekPointOnCurve* GetPointOnCurve() override { return To(&Op::GetPointOnCurve); }
  VekCrvParam GetParam() override {
    return Call([&](Op& op) { return op.GetParam(); });
  }
  double GetDistance() override { return To(&Op::GetDistance); }
  void SetLimits(const VekCrvLimits& limits) override { To(&Op::SetLimits, limits); }
  void SetPoint(const VekMathPoint& point) override { To(&Op::SetPoint, point); }
  VekPointPositionOnCurve GetPointPosition() override { return To(&Op::GetPositionOnCurve); }
  double GetTolerance() override { return To(&Op::GetTolerance); }
  void SetTolerance(double tolerance) override { To(&Op::SetTolerance, tolerance); }
};
