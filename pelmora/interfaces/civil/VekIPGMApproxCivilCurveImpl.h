#pragma once

#include "VekForwarding.h"
#include "VekIPGMApproxCivilCurve.h"
#include "pelmora/civil/VekApproxCivilCurve.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

class VekIPGMApproxCivilCurveImpl
    : public VekForwarding<VekIPGMApproxCivilCurveImpl, VekIPGMApproxCivilCurve, IID_VekIPGMApproxCivilCurve,
                           VekApproxCivilCurve, VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  long GetRunStatus() const override { return To(&Op::GetRunStatus); }
  long IsAPoint(bool& isPoint) const override { return To(&Op::IsAPoint, isPoint); }
  long GetPoint(VekMathPoint2D& point) const override { return To(&Op::GetPoint, point); }
  long GetCurve(VekCurve*& curve) override { return To(&Op::GetCurve, curve); }
};
