#pragma once

#include "VekForwarding.h"
#include "VekIOzmGeoOperatorImpl.h"
#include "VekIOzmIntersectionCrvSur.h"
#include "VekIPGMIntersectionCrvSur.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"
#include "pelmora/intersection/VekIntersectionCrvSur.h"

// What both interfaces of the operator forward to it.
template <class Base>
class VekIntersectionCrvSurForwards : public Base {
 public:
  using Base::Base;
  using Base::Call;
  using Base::To;
  using typename Base::Op;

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

using VekIOzmIntersectionCrvSurImpl =
    VekForwardingAll<VekIntersectionCrvSurForwards, VekIOzmIntersectionCrvSur, IID_VekIOzmIntersectionCrvSur,
                     VekIntersectionCrvSur, VekIOzmGeoOperatorImpl>;

class VekIPGMIntersectionCrvSurImpl
    : public VekIntersectionCrvSurForwards<
          VekForwarding<VekIPGMIntersectionCrvSurImpl, VekIPGMIntersectionCrvSur, IID_VekIPGMIntersectionCrvSur,
                        VekIntersectionCrvSur, VekIPGMGeoOperatorImpl>> {
 public:
  using VekIntersectionCrvSurForwards::VekIntersectionCrvSurForwards;

  VekMathSetOfPointsNDTwoTangents* GetSetOfPoints() const override { return To(&Op::GetSetOfPoints); }
  VekCrvLimits GetCurveBoundaries() const override {
    return Call([&](Op& op) { return op.GetCurveBoundaries(); });
  }
  void SetTolerance(double length) override { To(&Op::SetTolerance, length); }
  void SetUnusedOption1() override { To(&Op::SetUnusedOption1); }
  void SetUnusedOption2() override { To(&Op::SetUnusedOption2); }
  void SetExtremitiesSearch() override { To(&Op::SetExtremitiesSearch); }
  void UnsetExtremitiesSearch() override { To(&Op::UnsetExtremitiesSearch); }
  void SetSearchBox(const VekMathBox& box) override { To(&Op::SetSearchBox, box); }
  void ComputeConfusionBetweenPoints(const VekCrvParam& w1, const VekSurParam& uv1, const VekCrvParam& w2,
                                     const VekSurParam& uv2) override {
    To(&Op::ComputeConfusionBetweenPoints, w1, uv1, w2, uv2);
  }
  void UnsetConfusionBetweenZeros() override { To(&Op::UnsetConfusionBetweenZeros); }
  void SetBorderSolutions(VekBoolean on) override { To(&Op::SetBorderSolutions, on); }
  void SetNoPointAtConfusionExtremity(VekBoolean on) override { To(&Op::SetNoPointAtConfusionExtremity, on); }
  void SetMixedSolutionsTreatment() override { To(&Op::SetMixedSolutionsTreatment); }
  void SetExpensiveSurface() override { To(&Op::SetExpensiveSurface); }
  VekBoolean IsMixedSolution() const override { return To(&Op::IsMixedSolution); }
  void SetPipeData(const VekPipeData* pipe) override { To(&Op::SetPipeData, pipe); }
  void SetAdmissibleInit(const VekMathSetOfPointsND& wuv) override { To(&Op::SetAdmissibleInit, wuv); }
  VekBoolean IsLinearSol() const override { return To(&Op::IsLinearSol); }
  VekBoolean GetDataForQuintic(VekMathSetOfPointsND& params, VekMathSetOfPointsND& points, VekMathSetOfPointsND& first,
                               VekMathSetOfPointsND& second) override {
    return To(&Op::GetDataForQuintic, params, points, first, second);
  }
  int GetOrientation() const override { return To(&Op::GetOrientation); }
  void SetTryOnlyConfusion(const VekCrvParam& start, const VekSurParam& startUV, const VekCrvParam& end,
                           const VekSurParam& endUV, VekBoolean tryOnly) override {
    Call([&](Op& op) { op.SetTryOnlyConfusion(start, startUV, end, endUV, tryOnly); });
  }
};
