#pragma once

#include "VekForwarding.h"
#include "VekIOzmInclusionPtCrv.h"
#include "VekIOzmOperatorImpl.h"
#include "VekIPGMInclusionPtCrv.h"
#include "VekIPGMOperatorImpl.h"
#include "pelmora/distance/VekInclusionPtCrv.h"

// What both interfaces of the operator forward to it.
template <class Base>
class VekInclusionPtCrvForwards : public Base {
 public:
  using Base::Base;
  using Base::Call;
  using Base::To;
  using typename Base::Op;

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

using VekIOzmInclusionPtCrvImpl = VekForwardingAll<VekInclusionPtCrvForwards, VekIOzmInclusionPtCrv,
                                                   IID_VekIOzmInclusionPtCrv, VekInclusionPtCrv, VekIOzmOperatorImpl>;

class VekIPGMInclusionPtCrvImpl
    : public VekInclusionPtCrvForwards<
          VekForwarding<VekIPGMInclusionPtCrvImpl, VekIPGMInclusionPtCrv, IID_VekIPGMInclusionPtCrv, VekInclusionPtCrv,
                        VekIPGMOperatorImpl>> {
 public:
  using VekInclusionPtCrvForwards::VekInclusionPtCrvForwards;

  VekPointOnEdgeCurve* GetPointOnEdgeCurve() override { return To(&Op::GetPointOnEdgeCurve); }
  void SetPoint(const VekMathPoint& point) override { To(&Op::SetPoint, point); }
  VekPointPositionOnCurve GetPointPosition() override { return To(&Op::GetPositionOnCurve); }
  double GetTolerance() override { return To(&Op::GetTolerance); }
  void SetTolerance(double tolerance) override { To(&Op::SetTolerance, tolerance); }
};
