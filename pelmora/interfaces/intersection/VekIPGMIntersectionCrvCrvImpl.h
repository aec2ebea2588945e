#pragma once

#include "VekForwarding.h"
#include "VekIOzmIntersectionCrvCrv.h"
#include "VekIOzmOperatorImpl.h"
#include "VekIPGMIntersectionCrvCrv.h"
#include "VekIPGMOperatorImpl.h"
#include "pelmora/intersection/VekIntersectionCrvCrv.h"

// What both interfaces of the operator forward to it.
template <class Base>
class VekIntersectionCrvCrvForwards : public Base {
 public:
  using Base::Base;
  using Base::Call;
  using Base::To;
  using typename Base::Op;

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

using VekIOzmIntersectionCrvCrvImpl =
    VekForwardingAll<VekIntersectionCrvCrvForwards, VekIOzmIntersectionCrvCrv, IID_VekIOzmIntersectionCrvCrv,
                     VekIntersectionCrvCrv, VekIOzmOperatorImpl>;

class VekIPGMIntersectionCrvCrvImpl
    : public VekIntersectionCrvCrvForwards<
          VekForwarding<VekIPGMIntersectionCrvCrvImpl, VekIPGMIntersectionCrvCrv, IID_VekIPGMIntersectionCrvCrv,
                        VekIntersectionCrvCrv, VekIPGMOperatorImpl>> {
 public:
  using VekIntersectionCrvCrvForwards::VekIntersectionCrvCrvForwards;

  int GetNumberOfPointSolutions() const override { return To(&Op::GetNumberOfPointSolutions); }
  VekCrvParam GetCurveParam(const VekCurve* curve, int side) const override {
    return Call([&](Op& op) { return op.GetCurveParam(curve, side); });
  }
  int GetNumberOfCurveSolutions() const override { return To(&Op::GetNumberOfCurveSolutions); }
  void GetCurveLimits(const VekCurve* curve, VekCrvLimits& limits) const override {
    Call([&](Op& op) { op.GetCurveLimits(curve, limits); });
  }
  void SetTolerance(double length) override { To(&Op::SetTolerance, length); }
  VekBoolean GetTangentialWarningDiagnostic() const override { return To(&Op::GetTangentialWarningDiagnostic); }
  void GetFirstConfusionParam(VekCrvParam& onFirst, VekCrvParam& onSecond) const override {
    To(&Op::GetFirstConfusionParam, onFirst, onSecond);
  }
  void GetSecondConfusionParam(VekCrvParam& onFirst, VekCrvParam& onSecond) const override {
    To(&Op::GetSecondConfusionParam, onFirst, onSecond);
  }
  void GetBestConfusionParam(VekCrvParam& onFirst, VekCrvParam& onSecond) const override {
    To(&Op::GetBestConfusionParam, onFirst, onSecond);
  }
  void Force3DCompute(VekBoolean on) override { To(&Op::Force3DCompute, on); }
  void SetReconvergence(int on) override { To(&Op::SetReconvergence, on); }
  void SetPlaneMethod(VekBoolean on) override { To(&Op::SetPlaneMethod, on); }
};
