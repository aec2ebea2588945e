#pragma once

#include "VekForwarding.h"
#include "VekIPGMApproxClothoide.h"
#include "pelmora/civil/VekApproxClothoide.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

class VekIPGMApproxClothoideImpl
    : public VekForwarding<VekIPGMApproxClothoideImpl, VekIPGMApproxClothoide, IID_VekIPGMApproxClothoide,
                           VekApproxClothoide, VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  long GetRunStatus() const override { return To(&Op::GetRunStatus); }
  long IsAPoint(bool& isPoint) const override { return To(&Op::IsAPoint, isPoint); }
  long GetPoint(VekMathPoint2D& point) const override { return To(&Op::GetPoint, point); }
  long GetCurve(VekCurve*& curve) override { return To(&Op::GetCurve, curve); }
  long GetClothoideProperties(double* a2, double* length, double* radius, double* angle,
                              double* shifting) const override {
    return To(&Op::GetClothoideProperties, a2, length, radius, angle, shifting);
  }
};
