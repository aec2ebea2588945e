#pragma once

#include "VekForwarding.h"
#include "VekIOzmIntersectionCrvCrv.h"
#include "VekIOzmOperatorImpl.h"
#include "pelmora/intersection/VekIntersectionCrvCrv.h"

class VekIOzmIntersectionCrvCrvImpl
    : public VekForwarding<VekIOzmIntersectionCrvCrvImpl, VekIOzmIntersectionCrvCrv, IID_VekIOzmIntersectionCrvCrv,
                           VekIntersectionCrvCrv, VekIOzmOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  int GetNumberOfPoints() const override { return To(&Op::GetNumberOfPoints); }
  void BeginningPoint() override { To(&Op::BeginningPoint); }
  VekBoolean NextPoint() override { return To(&Op::NextPoint); }
  VekCartesianPoint* GetCartesianPoint() const override { return To(&Op::GetCartesianPoint); }
  VekPointOnCurve* GetPointOnCurve(const VekCurve* curve, int side) const override {
    return To(&Op::GetPointOnCurve, curve, side);
  }
  void GetCurveParam(const VekCurve* curve, VekCrvParam& param, int side) const override {
    Call([&](Op& op) { op.GetCurveParam(curve, param, side); });
  }
  int GetNumberOfCurves() const override { return To(&Op::GetNumberOfCurves); }
  void BeginningCurve() override { To(&Op::BeginningCurve); }
  VekBoolean NextCurve() override { return To(&Op::NextCurve); }
  VekCrvLimits GetCurveLimits(const VekCurve* curve) const override {
    return Call([&](Op& op) { return op.GetCurveLimits(curve); });
  }
  VekEdgeCurve* GetEdgeCurve(VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end) override {
    return To(&Op::GetEdgeCurve, start, end);
  }
  void SetCurve(VekCurve* second) override { To(&Op::SetCurve, second); }
  void UseLimits(const VekCrvLimits* first, const VekCrvLimits* second) override { To(&Op::UseLimits, first, second); }
};
