#pragma once

#include "VekForwarding.h"
#include "VekIPGMCurveAffineSupport.h"
#include "pelmora/comparison/VekCurveAffineSupport.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

class VekIPGMCurveAffineSupportImpl
    : public VekForwarding<VekIPGMCurveAffineSupportImpl, VekIPGMCurveAffineSupport, IID_VekIPGMCurveAffineSupport,
                           VekCurveAffineSupport, VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  void SetCurve(VekCurve* curve) override { To(&Op::SetCurve, curve); }
  void SetCurves(VekCurve** curves, int count) override { To(&Op::SetCurves, curves, count); }
  void SetLimits(VekCurve* curve, const VekCrvLimits& limits) override {
    Call([&](Op& op) { op.SetLimits(curve, limits); });
  }
  void SetLimits(const VekCrvLimits& limits) override {
    Call([&](Op& op) { op.SetLimits(limits); });
  }
  void SetTolerance(double tolerance) override { To(&Op::SetTolerance, tolerance); }
  void SetStabilizePlaneOrientation(const short* orientations) override {
    To(&Op::SetStabilizePlaneOrientation, orientations);
  }
  int GetDimension() const override { return To(&Op::GetDimension); }
  void GetPoint(VekMathPoint& point) const override { To(&Op::GetPoint, point); }
  void GetLine(VekMathLine& line) const override { To(&Op::GetLine, line); }
  void GetPlane(VekMathPlane& plane) const override { To(&Op::GetPlane, plane); }
  double GetDistance() const override { return To(&Op::GetDistance); }
};
