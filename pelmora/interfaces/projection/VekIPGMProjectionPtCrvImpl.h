#pragma once

#include "VekForwarding.h"
#include "VekIPGMProjectionPtCrv.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"
#include "pelmora/projection/VekProjectionPtCrv.h"

class VekIPGMProjectionPtCrvImpl
    : public VekForwarding<VekIPGMProjectionPtCrvImpl, VekIPGMProjectionPtCrv, IID_VekIPGMProjectionPtCrv,
                           VekProjectionPtCrv, VekIPGMGeoOperatorImpl> {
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
  int GetNumberOfCurves() const override { return To(&Op::GetNumberOfCurves); }
  void BeginningCurve() override { To(&Op::BeginningCurve); }
  bool NextCurve() override { return To(&Op::NextCurve); }
  void GetCurveBoundary(VekCrvLimits& limits) const override {
    Call([&](Op& op) { op.GetCurveBoundary(limits); });
  }
  void SetLimits(const VekCrvLimits& limits) override { To(&Op::SetLimits, limits); }
  void SetPoint(const VekMathPoint& point) override { To(&Op::SetPoint, point); }
  void SetTolerance(double tolerance) override { To(&Op::SetTolerance, tolerance); }
};
