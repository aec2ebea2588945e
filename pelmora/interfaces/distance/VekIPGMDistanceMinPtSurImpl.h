#pragma once

#include "VekForwarding.h"
#include "VekIOzmDistanceMinPtSur.h"
#include "VekIOzmGeoOperatorImpl.h"
#include "VekIPGMDistanceMinPtSur.h"
#include "pelmora/distance/VekDistanceMinPtSur.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

// What both interfaces of the operator forward to it.
template <class Base>
class VekDistanceMinPtSurForwards : public Base {
 public:
  using Base::Base;
  using Base::Call;
  using Base::To;
  using typename Base::Op;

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

using VekIOzmDistanceMinPtSurImpl =
    VekForwardingAll<VekDistanceMinPtSurForwards, VekIOzmDistanceMinPtSur, IID_VekIOzmDistanceMinPtSur,
                     VekDistanceMinPtSur, VekIOzmGeoOperatorImpl>;

class VekIPGMDistanceMinPtSurImpl
    : public VekDistanceMinPtSurForwards<
          VekForwarding<VekIPGMDistanceMinPtSurImpl, VekIPGMDistanceMinPtSur, IID_VekIPGMDistanceMinPtSur,
                        VekDistanceMinPtSur, VekIPGMGeoOperatorImpl>> {
 public:
  using VekDistanceMinPtSurForwards::VekDistanceMinPtSurForwards;

  void SetSolutionMode(int mode) override { To(&Op::SetSolutionMode, mode); }
  void SetMaxDistanceBound(double distance) override { To(&Op::SetMaxDistanceBound, distance); }
  double GetMinDistance() override { return To(&Op::GetMinDistance); }
  void BeginningPoint() override { To(&Op::BeginningPoint); }
  bool NextPoint() override { return To(&Op::NextPoint); }
  void SetFastMode(bool isFast) override { To(&Op::SetFastMode, isFast); }
};
