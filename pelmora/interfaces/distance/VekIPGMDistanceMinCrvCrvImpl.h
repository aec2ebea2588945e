#pragma once

#include "VekForwarding.h"
#include "VekIOzmDistanceMinCrvCrv.h"
#include "VekIOzmGeoOperatorImpl.h"
#include "VekIPGMDistanceMinCrvCrv.h"
#include "pelmora/distance/VekDistanceMinCrvCrv.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

// What both interfaces of the operator forward to it.
template <class Base>
class VekDistanceMinCrvCrvForwards : public Base {
 public:
  using Base::Base;
  using Base::To;
  using typename Base::Op;

  void SetLimits(const VekCrvLimits& first, const VekCrvLimits& second) override { To(&Op::SetLimits, first, second); }
  double GetDistance() const override { return To(&Op::GetDistance); }
  VekPointOnCurve* GetPointOnCurve(const VekCurve* curve) const override { return To(&Op::GetPointOnCurve, curve); }
  void GetCurveParam(const VekCurve* curve, VekCrvParam& param) const override { To(&Op::GetCurveParam, curve, param); }
};

using VekIOzmDistanceMinCrvCrvImpl =
    VekForwardingAll<VekDistanceMinCrvCrvForwards, VekIOzmDistanceMinCrvCrv, IID_VekIOzmDistanceMinCrvCrv,
                     VekDistanceMinCrvCrv, VekIOzmGeoOperatorImpl>;

class VekIPGMDistanceMinCrvCrvImpl
    : public VekDistanceMinCrvCrvForwards<
          VekForwarding<VekIPGMDistanceMinCrvCrvImpl, VekIPGMDistanceMinCrvCrv, IID_VekIPGMDistanceMinCrvCrv,
                        VekDistanceMinCrvCrv, VekIPGMGeoOperatorImpl>> {
 public:
  using VekDistanceMinCrvCrvForwards::VekDistanceMinCrvCrvForwards;

  void SetMaxDistance(double distance) override { To(&Op::SetMaxDistance, distance); }
  VekBoolean MinDistanceFound() const override { return To(&Op::MinDistanceFound); }
};
