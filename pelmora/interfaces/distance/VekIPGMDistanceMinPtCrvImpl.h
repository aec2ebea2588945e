#pragma once

#include "VekForwarding.h"
#include "VekIOzmDistanceMinPtCrv.h"
#include "VekIOzmOperatorImpl.h"
#include "VekIPGMDistanceMinPtCrv.h"
#include "VekIPGMOperatorImpl.h"
#include "pelmora/distance/VekDistanceMinPtCrv.h"

// What both interfaces of the operator forward to it.
template <class Base>
class VekDistanceMinPtCrvForwards : public Base {
 public:
  using Base::Base;
  using Base::Call;
  using Base::To;
  using typename Base::Op;

  double GetDistance() override { return To(&Op::GetDistance); }
  VekCrvParam GetParam() override {
    return Call([&](Op& op) { return op.GetParam(); });
  }
  VekPointOnCurve* GetPointOnCurve() override { return To(&Op::GetPointOnCurve); }
  void SetLimits(const VekCrvLimits& limits) override { To(&Op::SetLimits, limits); }
  void SetPoint(const VekMathPoint& point) override { To(&Op::SetPoint, point); }
};

using VekIOzmDistanceMinPtCrvImpl =
    VekForwardingAll<VekDistanceMinPtCrvForwards, VekIOzmDistanceMinPtCrv, IID_VekIOzmDistanceMinPtCrv,
                     VekDistanceMinPtCrv, VekIOzmOperatorImpl>;

class VekIPGMDistanceMinPtCrvImpl
    : public VekDistanceMinPtCrvForwards<
          VekForwarding<VekIPGMDistanceMinPtCrvImpl, VekIPGMDistanceMinPtCrv, IID_VekIPGMDistanceMinPtCrv,
                        VekDistanceMinPtCrv, VekIPGMOperatorImpl>> {
 public:
  using VekDistanceMinPtCrvForwards::VekDistanceMinPtCrvForwards;

  double GetMultiFormParam() override { return To(&Op::GetMultiFormParam); }
  void SetMaxDistance(double distance) override { To(&Op::SetMaxDistance, distance); }
  void SetPointWithInit(const VekMathPoint& point, const VekCrvParam& start) override {
    To(&Op::SetPointWithInit, point, start);
  }
  bool IsSolution() override { return To(&Op::IsSolution); }
};
