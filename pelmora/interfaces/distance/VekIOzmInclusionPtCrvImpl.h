#pragma once

#include "VekForwarding.h"
#include "VekIOzmInclusionPtCrv.h"
#include "VekIOzmOperatorImpl.h"
#include "pelmora/distance/VekInclusionPtCrv.h"

class VekIOzmInclusionPtCrvImpl
    : public VekForwarding<VekIOzmInclusionPtCrvImpl, VekIOzmInclusionPtCrv, IID_VekIOzmInclusionPtCrv,
                           VekInclusionPtCrv, VekIOzmOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  int GetNumberOfPoints() override { return To(&Op::GetNumberOfPoints); }
  void BeginningPoint() override { To(&Op::BeginningPoint); }
  bool NextPoint() override { return To(&Op::NextPoint); }
  VekPointOnCurve* GetPointOnCurve() override { return To(&Op::GetPointOnCurve); }
  VekCrvParam GetParam() override {
    return Call([&](Op& op) { return op.GetParam(); });
  }
  double GetDistance() override { return To(&Op::GetDistance); }
  void SetLimits(const VekCrvLimits& limits) override { To(&Op::SetLimits, limits); }
};
