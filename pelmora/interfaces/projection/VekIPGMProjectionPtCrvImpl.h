#pragma once

#include "VekForwarding.h"
#include "VekIOzmGeoOperatorImpl.h"
#include "VekIOzmProjectionPtCrv.h"
#include "VekIPGMProjectionPtCrv.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"
#include "pelmora/projection/VekProjectionPtCrv.h"

// What both interfaces of the operator forward to it.
template <class Base>
class VekProjectionPtCrvForwards : public Base {
 public:
  using Base::Base;
  using Base::Call;
  using Base::To;
  using typename Base::Op;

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

using VekIOzmProjectionPtCrvImpl =
    VekForwardingAll<VekProjectionPtCrvForwards, VekIOzmProjectionPtCrv, IID_VekIOzmProjectionPtCrv, VekProjectionPtCrv,
                     VekIOzmGeoOperatorImpl>;

class VekIPGMProjectionPtCrvImpl
    : public VekProjectionPtCrvForwards<
          VekForwarding<VekIPGMProjectionPtCrvImpl, VekIPGMProjectionPtCrv, IID_VekIPGMProjectionPtCrv,
                        VekProjectionPtCrv, VekIPGMGeoOperatorImpl>> {
 public:
  using VekProjectionPtCrvForwards::VekProjectionPtCrvForwards;

  int GetNumberOfCurves() const override { return To(&Op::GetNumberOfCurves); }
  void BeginningCurve() override { To(&Op::BeginningCurve); }
  bool NextCurve() override { return To(&Op::NextCurve); }
  void GetCurveBoundary(VekCrvLimits& limits) const override {
    Call([&](Op& op) { op.GetCurveBoundary(limits); });
  }
  void SetTolerance(double tolerance) override { To(&Op::SetTolerance, tolerance); }
};
