#pragma once

#include "VekForwarding.h"
#include "VekIPGMCrvLengths.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"
#include "pelmora/mass/VekCrvLengths.h"

class VekIPGMCrvLengthsImpl : public VekForwarding<VekIPGMCrvLengthsImpl, VekIPGMCrvLengths, IID_VekIPGMCrvLengths,
                                                   VekCrvLengths, VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  void SetTolerance(double tolerance) override { To(&Op::SetTolerance, tolerance); }
  void SetOtherCurve(const VekCurve* curve) override { To(&Op::SetOtherCurve, curve); }
  void SetCurveInterval(double start, double end) override { To(&Op::SetCurveInterval, start, end); }
  double GetLengthFromCurveParam(double param, int order) const override {
    return To(&Op::GetLengthFromCurveParam, param, order);
  }
  double GetCurveParamFromLength(double length, int order) const override {
    return Call([&](Op& op) { return op.GetCurveParamFromLength(length, order); });
  }
  void GetCurveParamFromLength(double length, int maxOrder, double* values) const override {
    Call([&](Op& op) { op.GetCurveParamFromLength(length, maxOrder, values); });
  }
  double GetCurveLength() const override { return To(&Op::GetCurveLength); }
  void Compress() override { To(&Op::Compress); }
  VekLaw* GetLawMapping(const double bounds[2]) const override { return To(&Op::GetLawMapping, bounds); }
};
