#pragma once

#include "VekForwarding.h"
#include "VekIPGMDistanceMinCrvCrv.h"
#include "pelmora/distance/VekDistanceMinCrvCrv.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

class VekIPGMDistanceMinCrvCrvImpl
    : public VekForwarding<VekIPGMDistanceMinCrvCrvImpl, VekIPGMDistanceMinCrvCrv, IID_VekIPGMDistanceMinCrvCrv,
                           VekDistanceMinCrvCrv, VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  void SetLimits(const VekCrvLimits& first, const VekCrvLimits& second) override { To(&Op::SetLimits, first, second); }
  double GetDistance() const override { return To(&Op::GetDistance); }
  VekPointOnCurve* GetPointOnCurve(const VekCurve* curve) const override { return To(&Op::GetPointOnCurve, curve); }
  void GetCurveParam(const VekCurve* curve, VekCrvParam& param) const override { To(&Op::GetCurveParam, curve, param); }
  void SetMaxDistance(double distance) override { To(&Op::SetMaxDistance, distance); }
  VekBoolean MinDistanceFound() const override { return To(&Op::MinDistanceFound); }
};
