#pragma once

#include "VekForwarding.h"
#include "VekIOzmDistanceMinPtSur.h"
#include "VekIOzmGeoOperatorImpl.h"
#include "pelmora/distance/VekDistanceMinPtSur.h"

class VekIOzmDistanceMinPtSurImpl
    : public VekForwarding<VekIOzmDistanceMinPtSurImpl, VekIOzmDistanceMinPtSur, IID_VekIOzmDistanceMinPtSur,
                           VekDistanceMinPtSur, VekIOzmGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  VekSurParam GetSurParam() override {
    return Call([&](Op& op) { return op.GetSurParam(); });
  }
  VekPointOnSurface* GetPointOnSurface() override { return To(&Op::GetPointOnSurface); }
  double GetDistance() override { return To(&Op::GetDistance); }
  int GetDiagnostic() override { return To(&Op::GetDiagnostic); }
  void SetLimits(const VekSurLimits& limits) override { To(&Op::SetLimits, limits); }
  void SetPoint(const VekMathPoint& point) override {
    Call([&](Op& op) { op.SetPoint(point); });
  }
  void SetPoint(const VekPoint* point) override {
    Call([&](Op& op) { op.SetPoint(point); });
  }
  void SetPoint(const VekMathPoint& point, const VekSurParam& start) override {
    Call([&](Op& op) { op.SetPoint(point, start); });
  }
  void SetPoint(const VekPoint* point, const VekSurParam& start) override {
    Call([&](Op& op) { op.SetPoint(point, start); });
  }
  void SetBorderSolutionMode(bool counts) override { To(&Op::SetBorderSolutionMode, counts); }
  bool IsAnInteriorSolution() override { return To(&Op::IsAnInteriorSolution); }
};
