#pragma once

#include "VekForwarding.h"
#include "VekIOzmDistanceMinCrvCrv.h"
#include "VekIOzmGeoOperatorImpl.h"
#include "pelmora/distance/VekDistanceMinCrvCrv.h"

class VekIOzmDistanceMinCrvCrvImpl
    : public VekForwarding<VekIOzmDistanceMinCrvCrvImpl, VekIOzmDistanceMinCrvCrv, IID_VekIOzmDistanceMinCrvCrv,
                           VekDistanceMinCrvCrv, VekIOzmGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  void SetLimits(const VekCrvLimits& first, const VekCrvLimits& second) override { To(&Op::SetLimits, first, second); }
  double GetDistance() const override { return To(&Op::GetDistance); }
  VekPointOnCurve* GetPointOnCurve(const VekCurve* curve) const override { return To(&Op::GetPointOnCurve, curve); }
  void GetCurveParam(const VekCurve* curve, VekCrvParam& param) const override { To(&Op::GetCurveParam, curve, param); }
};
