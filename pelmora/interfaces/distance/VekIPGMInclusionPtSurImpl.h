#pragma once

#include "VekForwarding.h"
#include "VekIOzmGeoOperatorImpl.h"
#include "VekIOzmInclusionPtSur.h"
#include "VekIPGMInclusionPtSur.h"
#include "pelmora/distance/VekInclusionPtSur.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

// What both interfaces of the operator forward to it.
template <class Base>
class VekInclusionPtSurForwards : public Base {
 public:
  using Base::Base;
  using Base::Call;
  using Base::To;
  using typename Base::Op;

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

using VekIOzmInclusionPtSurImpl =
    VekForwardingAll<VekInclusionPtSurForwards, VekIOzmInclusionPtSur, IID_VekIOzmInclusionPtSur, VekInclusionPtSur,
                     VekIOzmGeoOperatorImpl>;

class VekIPGMInclusionPtSurImpl
    : public VekInclusionPtSurForwards<
          VekForwarding<VekIPGMInclusionPtSurImpl, VekIPGMInclusionPtSur, IID_VekIPGMInclusionPtSur, VekInclusionPtSur,
                        VekIPGMGeoOperatorImpl>> {
 public:
  using VekInclusionPtSurForwards::VekInclusionPtSurForwards;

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
