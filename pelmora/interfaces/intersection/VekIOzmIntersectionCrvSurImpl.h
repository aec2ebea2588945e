#pragma once

#include "VekForwarding.h"
#include "VekIOzmGeoOperatorImpl.h"
#include "VekIOzmIntersectionCrvSur.h"
#include "pelmora/intersection/VekIntersectionCrvSur.h"

class VekIOzmIntersectionCrvSurImpl
    : public VekForwarding<VekIOzmIntersectionCrvSurImpl, VekIOzmIntersectionCrvSur, IID_VekIOzmIntersectionCrvSur,
                           VekIntersectionCrvSur, VekIOzmGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  int GetNumberOfPoints() const override { return To(&Op::GetNumberOfPoints); }
  void BeginningPoint() override { To(&Op::BeginningPoint); }
  VekBoolean NextPoint() override { return To(&Op::NextPoint); }
  VekCartesianPoint* GetCartesianPoint() const override { return To(&Op::GetCartesianPoint); }
  VekPointOnCurve* GetPointOnCurve() const override { return To(&Op::GetPointOnCurve); }
  VekCrvParam GetCurveParam() const override {
    return Call([&](Op& op) { return op.GetCurveParam(); });
  }
  VekPointOnSurface* GetPointOnSurface() const override { return To(&Op::GetPointOnSurface); }
  VekSurParam GetSurfaceParam() const override {
    return Call([&](Op& op) { return op.GetSurfaceParam(); });
  }
  int GetPointSign() const override { return To(&Op::GetPointSign); }
  int GetNumberOfCurves() const override { return To(&Op::GetNumberOfCurves); }
  void BeginningCurve() override { To(&Op::BeginningCurve); }
  VekBoolean NextCurve() override { return To(&Op::NextCurve); }
  VekPCurve* GetPCurve() override { return To(&Op::GetPCurve); }
  VekEdgeCurve* GetEdgeCurve() override { return To(&Op::GetEdgeCurve); }
  void GetCurveBoundaries(VekCrvParam& start, VekCrvParam& end) const override {
    Call([&](Op& op) { op.GetCurveBoundaries(start, end); });
  }
  void SetSurfaceLimits(const VekSurLimits& limits) override { To(&Op::SetSurfaceLimits, limits); }
  void SetCurveLimits(const VekCrvLimits& limits) override { To(&Op::SetCurveLimits, limits); }
  void SetCurve(VekCurve* curve) override { To(&Op::SetCurve, curve); }
  void SetSurface(VekSurface* surface) override { To(&Op::SetSurface, surface); }
};
