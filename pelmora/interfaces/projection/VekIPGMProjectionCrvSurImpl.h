#pragma once

#include "VekForwarding.h"
#include "VekIOzmGeoOperatorImpl.h"
#include "VekIOzmProjectionCrvSur.h"
#include "VekIPGMProjectionCrvSur.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"
#include "pelmora/projection/VekProjectionCrvSur.h"

// What both interfaces of the operator forward to it.
template <class Base>
class VekProjectionCrvSurForwards : public Base {
 public:
  using Base::Base;
  using Base::Call;
  using Base::To;
  using typename Base::Op;

  double GetDistance() override { return To(&Op::GetDistance); }
  int GetNumberOfPoints() const override { return To(&Op::GetNumberOfPoints); }
  void BeginningPoint() override { To(&Op::BeginningPoint); }
  bool NextPoint() override { return To(&Op::NextPoint); }
  VekPointOnSurface* GetPointOnSurface() override { return To(&Op::GetPointOnSurface); }
  VekCartesianPoint* GetCartesianPoint() override { return To(&Op::GetCartesianPoint); }
  int GetNumberOfCurves() const override { return To(&Op::GetNumberOfCurves); }
  void BeginningCurve() override { To(&Op::BeginningCurve); }
  bool NextCurve() override { return To(&Op::NextCurve); }
  VekPCurve* GetCurve() override { return To(&Op::GetCurve); }
  VekPCurve* GetPCurve() override { return To(&Op::GetPCurve); }
  void GetLimitsOnCurve(VekCrvParam& start, VekCrvParam& end) override {
    Call([&](Op& op) { op.GetLimitsOnCurve(start, end); });
  }
  void GetLimitsOnCurve(VekCrvLimits& limits) override {
    Call([&](Op& op) { op.GetLimitsOnCurve(limits); });
  }
  void GetLimitsOnProjection(VekCrvParam& start, VekCrvParam& end) override {
    Call([&](Op& op) { op.GetLimitsOnProjection(start, end); });
  }
  void GetLimitsOnProjection(VekCrvLimits& limits) override {
    Call([&](Op& op) { op.GetLimitsOnProjection(limits); });
  }
  void GetLimitsOnSurface(VekSurParam& start, VekSurParam& end) override { To(&Op::GetLimitsOnSurface, start, end); }
  void GetMappingParam(const VekCrvParam& onCurve, VekCrvParam& onProjection) override {
    To(&Op::GetMappingParam, onCurve, onProjection);
  }
  bool IsComplete() override { return To(&Op::IsComplete); }
  bool IsPartial() override { return To(&Op::IsPartial); }
  bool IsCompletelyOnSurface() override { return To(&Op::IsCompletelyOnSurface); }
  bool IsPartiallyOnSurface() override { return To(&Op::IsPartiallyOnSurface); }
  void SetClosestProjection() override { To(&Op::SetClosestProjection); }
  void SetMaxDistance(double length) override { To(&Op::SetMaxDistance, length); }
  void SetLayDownDistance(double length) override { To(&Op::SetLayDownDistance, length); }
  void SetCuspCut(bool on) override { To(&Op::SetCuspCut, on); }
  void UnsetClosestProjection() override { To(&Op::UnsetClosestProjection); }
  void SetNoClosedProjection() override { To(&Op::SetNoClosedProjection); }
  void SetSurface(VekSurface* surface) override { To(&Op::SetSurface, surface); }
  void SetLimits(const VekCrvLimits& limits) override {
    Call([&](Op& op) { op.SetLimits(limits); });
  }
  void SetLimits(const VekSurLimits& limits) override {
    Call([&](Op& op) { op.SetLimits(limits); });
  }
  void SetCurve(VekCurve* curve) override { To(&Op::SetCurve, curve); }
};

using VekIOzmProjectionCrvSurImpl =
    VekForwardingAll<VekProjectionCrvSurForwards, VekIOzmProjectionCrvSur, IID_VekIOzmProjectionCrvSur,
                     VekProjectionCrvSur, VekIOzmGeoOperatorImpl>;

class VekIPGMProjectionCrvSurImpl
    : public VekProjectionCrvSurForwards<
          VekForwarding<VekIPGMProjectionCrvSurImpl, VekIPGMProjectionCrvSur, IID_VekIPGMProjectionCrvSur,
                        VekProjectionCrvSur, VekIPGMGeoOperatorImpl>> {
 public:
  using VekProjectionCrvSurForwards::VekProjectionCrvSurForwards;

  double GetMaxDistance() override { return To(&Op::GetMaxDistance); }
  VekMapX* GetMapX() override { return To(&Op::GetMapX); }
  void GetStartingPointsIndex(int& begin, int& end) override { To(&Op::GetStartingPointsIndex, begin, end); }
  void SetStartPoint(const VekSurParam& onSurface, const VekCrvParam& onCurve) override {
    To(&Op::SetStartPoint, onSurface, onCurve);
  }
  void RemoveStartPoint() override { To(&Op::RemoveStartPoint); }
  void SetBoxes(const VekMathBox& surface, const VekMathBox& curve) override { To(&Op::SetBoxes, surface, curve); }
};
