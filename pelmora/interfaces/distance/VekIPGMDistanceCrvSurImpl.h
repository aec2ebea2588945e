#pragma once

#include "VekForwarding.h"
#include "VekIPGMDistanceCrvSur.h"
#include "pelmora/distance/VekDistanceCrvSur.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

class VekIPGMDistanceCrvSurImpl
    : public VekForwarding<VekIPGMDistanceCrvSurImpl, VekIPGMDistanceCrvSur, IID_VekIPGMDistanceCrvSur,
                           VekDistanceCrvSur, VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  void BeginningPoint() override { To(&Op::BeginningPoint); }
  bool NextPoint() override { return To(&Op::NextPoint); }
  VekPointOnCurve* GetPointOnCurve() override { return To(&Op::GetPointOnCurve); }
  VekPointOnSurface* GetPointOnSurface() override { return To(&Op::GetPointOnSurface); }
  VekCartesianPoint* GetCartesianPoint(const VekGeometry* side) override { return To(&Op::GetCartesianPoint, side); }
  double GetDistance() override { return To(&Op::GetDistance); }
  VekMathDiagnostic GetDiagnostic() override { return To(&Op::GetDiagnostic); }
  void SetDistanceType(VekDistanceType type) override { To(&Op::SetDistanceType, type); }
  void SetLimits(const VekCrvLimits& limits) override {
    Call([&](Op& op) { op.SetLimits(limits); });
  }
  void SetLimits(const VekSurLimits& limits) override {
    Call([&](Op& op) { op.SetLimits(limits); });
  }
  void SetCurve(const VekCurve* curve) override { To(&Op::SetCurve, curve); }
  void SetInits(const double* w, const double* u, const double* v, int n) override { To(&Op::SetInits, w, u, v, n); }
  double GetMinDistance() override { return To(&Op::GetMinDistance); }
  void SetMaxDistance(double distance) override { To(&Op::SetMaxDistance, distance); }
  void SetAuxiliaryFlag(bool on) override { To(&Op::SetAuxiliaryFlag, on); }
  VekCrvParam GetCrvParam() override {
    return Call([&](Op& op) { return op.GetCrvParam(); });
  }
  VekSurParam GetSurParam() override {
    return Call([&](Op& op) { return op.GetSurParam(); });
  }
};
