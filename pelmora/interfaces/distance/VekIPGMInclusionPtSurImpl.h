#pragma once

#include "VekForwarding.h"
#include "VekIPGMInclusionPtSur.h"
#include "pelmora/distance/VekInclusionPtSur.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

class VekIPGMInclusionPtSurImpl
    : public VekForwarding<VekIPGMInclusionPtSurImpl, VekIPGMInclusionPtSur, IID_VekIPGMInclusionPtSur,
                           VekInclusionPtSur, VekIPGMGeoOperatorImpl> {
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
  double GetReservedValue() override { return To(&Op::GetReservedValue); }
  void SetBorderSolutionMode(bool counts) override { To(&Op::SetBorderSolutionMode, counts); }
  void SetFastMode(bool isFast) override { To(&Op::SetFastMode, isFast); }
  void SetSurfaceBox(const VekMathBox& box) override { To(&Op::SetSurfaceBox, box); }
  void SetPoint(const VekMathPoint& point, const VekSurParam& start) override {
    Call([&](Op& op) { op.SetPoint(point, start); });
  }
  void SetPoint(const VekPoint* point, const VekSurParam& start) override {
    Call([&](Op& op) { op.SetPoint(point, start); });
  }
};
