#pragma once

#include "VekForwarding.h"
#include "VekIOzmGeoOperatorImpl.h"
#include "VekIOzmProjectionPtSur.h"
#include "pelmora/distance/VekProjectionPtSur.h"

class VekIOzmProjectionPtSurImpl
    : public VekForwarding<VekIOzmProjectionPtSurImpl, VekIOzmProjectionPtSur, IID_VekIOzmProjectionPtSur,
                           VekProjectionPtSur, VekIOzmGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  double GetDistance() override { return To(&Op::GetDistance); }
  int GetNumberOfPoints() override { return To(&Op::GetNumberOfPoints); }
  void BeginningPoint() override { To(&Op::BeginningPoint); }
  bool NextPoint() override { return To(&Op::NextPoint); }
  VekCartesianPoint* GetPoint() override { return To(&Op::GetPoint); }
  VekPointOnSurface* GetPointOnSurface() override { return To(&Op::GetPointOnSurface); }
  VekSurParam GetSurParam() override {
    return Call([&](Op& op) { return op.GetSurParam(); });
  }
  void SetLimits(const VekSurLimits* limits) override { To(&Op::SetLimits, limits); }
  void SetPoint(const VekMathPoint& point) override { To(&Op::SetPoint, point); }
};
