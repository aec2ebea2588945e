#pragma once

#include "VekForwarding.h"
#include "VekIOzmGeoOperatorImpl.h"
#include "VekIOzmProjectionPtCrv.h"
#include "pelmora/projection/VekProjectionPtCrv.h"

class VekIOzmProjectionPtCrvImpl
    : public VekForwarding<VekIOzmProjectionPtCrvImpl, VekIOzmProjectionPtCrv, IID_VekIOzmProjectionPtCrv,
                           VekProjectionPtCrv, VekIOzmGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  double GetDistance() const override { return To(&Op::GetDistance); }
  int GetNumberOfPoints() const override { return To(&Op::GetNumberOfPoints); }
  void BeginningPoint() override { To(&Op::BeginningPoint); }
  bool NextPoint() override { return To(&Op::NextPoint); }
  VekCartesianPoint* GetCartesianPoint() override { return To(&Op::GetCartesianPoint); }
  VekPointOnCurve* GetPointOnCurve() override { return To(&Op::GetPointOnCurve); }
  VekCrvParam GetParam() const override {
    return Call([&](Op& op) { return op.GetParam(); });
  }
  void SetLimits(const VekCrvLimits& limits) override { To(&Op::SetLimits, limits); }
  void SetPoint(const VekMathPoint& point) override { To(&Op::SetPoint, point); }
};
