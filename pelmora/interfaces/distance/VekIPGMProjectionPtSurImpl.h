#pragma once

#include "VekForwarding.h"
#include "VekIOzmGeoOperatorImpl.h"
#include "VekIOzmProjectionPtSur.h"
#include "VekIPGMProjectionPtSur.h"
#include "pelmora/distance/VekProjectionPtSur.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

// What both interfaces of the operator forward to it.
template <class Base>
class VekProjectionPtSurForwards : public Base {
 public:
  using Base::Base;
  using Base::Call;
  using Base::To;
  using typename Base::Op;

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

using VekIOzmProjectionPtSurImpl =
    VekForwardingAll<VekProjectionPtSurForwards, VekIOzmProjectionPtSur, IID_VekIOzmProjectionPtSur, VekProjectionPtSur,
                     VekIOzmGeoOperatorImpl>;

class VekIPGMProjectionPtSurImpl
    : public VekProjectionPtSurForwards<
          VekForwarding<VekIPGMProjectionPtSurImpl, VekIPGMProjectionPtSur, IID_VekIPGMProjectionPtSur,
                        VekProjectionPtSur, VekIPGMGeoOperatorImpl>> {
 public:
  using VekProjectionPtSurForwards::VekProjectionPtSurForwards;

  int GetNumberOfCurves() override { return To(&Op::GetNumberOfCurves); }
  void BeginningCurve() override { To(&Op::BeginningCurve); }
  int GetNumberOfSurfaces() override { return To(&Op::GetNumberOfSurfaces); }
  void BeginningSurface() override { To(&Op::BeginningSurface); }
  bool NextSurface() override { return To(&Op::NextSurface); }
  VekSurLimits GetSurfaceLimits() override { return To(&Op::GetSurfaceLimits); }
  void SetInteriorSolMode(bool isOn) override { To(&Op::SetInteriorSolMode, isOn); }
};
