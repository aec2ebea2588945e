#pragma once

#include "VekForwarding.h"
#include "VekIOzmGeoOperatorImpl.h"
#include "VekIOzmInclusionPtSur.h"
#include "pelmora/distance/VekInclusionPtSur.h"

class VekIOzmInclusionPtSurImpl
    : public VekForwarding<VekIOzmInclusionPtSurImpl, VekIOzmInclusionPtSur, IID_VekIOzmInclusionPtSur,
                           VekInclusionPtSur, VekIOzmGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  int GetNumberOfPoints() override { return To(&Op::GetNumberOfPoints); }
  void BeginningPoint() override { To(&Op::BeginningPoint); }
  bool NextPoint() override { return To(&Op::NextPoint); }
  VekPointOnSurface* GetPointOnSurface() override { return To(&Op::GetPointOnSurface); }
  VekSurParam GetSurParam() override {
    return Call([&](Op& op) { return op.GetSurParam(); });
  }
  double GetDistance() override { return To(&Op::GetDistance); }
  int GetSignature() override { return To(&Op::GetSignature); }
  void SetPoint(const VekMathPoint& point) override {
    Call([&](Op& op) { op.SetPoint(point); });
  }
  void SetPoint(const VekPoint* point) override {
    Call([&](Op& op) { op.SetPoint(point); });
  }
  void SetLimits(const VekSurLimits& limits) override { To(&Op::SetLimits, limits); }
};
