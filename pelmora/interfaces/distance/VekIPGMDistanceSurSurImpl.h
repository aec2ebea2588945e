#pragma once

#include "VekForwarding.h"
#include "VekIPGMDistanceSurSur.h"
#include "pelmora/distance/VekDistanceSurSur.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

class VekIPGMDistanceSurSurImpl
    : public VekForwarding<VekIPGMDistanceSurSurImpl, VekIPGMDistanceSurSur, IID_VekIPGMDistanceSurSur,
                           VekDistanceSurSur, VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  void BeginningPoint() override { To(&Op::BeginningPoint); }
  bool NextPoint() override { return To(&Op::NextPoint); }
  VekPointOnSurface* GetPointOnSurface(const VekSurface* surface) override {
    return To(&Op::GetPointOnSurface, surface);
  }
  VekCartesianPoint* GetCartesianPoint(const VekSurface* surface) override {
    return To(&Op::GetCartesianPoint, surface);
  }
  double GetDistance() override { return To(&Op::GetDistance); }
  double GetCurveDistance() override { return To(&Op::GetCurveDistance); }
  int GetSolutionDimension() override { return To(&Op::GetSolutionDimension); }
  void SetDistanceType(VekDistanceType type) override { To(&Op::SetDistanceType, type); }
  void SetLimits(const VekSurface* surface, const VekSurLimits& limits) override {
    To(&Op::SetLimits, surface, limits);
  }
  void SetSurfaces(const VekSurface* first, const VekSurface* second) override { To(&Op::SetSurfaces, first, second); }
  void BeginningCurve() override { To(&Op::BeginningCurve); }
  bool NextCurve() override { return To(&Op::NextCurve); }
  VekPCurve* GetPCurve(const VekSurface* surface) override { return To(&Op::GetPCurve, surface); }
  double GetAbsoluteMinDistance() override { return To(&Op::GetAbsoluteMinDistance); }
  void SetMaxDistance(double distance) override { To(&Op::SetMaxDistance, distance); }
  void SetReservedOption(bool on) override { To(&Op::SetReservedOption, on); }
};
