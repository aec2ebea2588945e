#pragma once

#include "VekForwarding.h"
#include "VekIPGMLayDownCrvSur.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"
#include "pelmora/projection/VekLayDownCrvSur.h"

class VekIPGMLayDownCrvSurImpl
    : public VekForwarding<VekIPGMLayDownCrvSurImpl, VekIPGMLayDownCrvSur, IID_VekIPGMLayDownCrvSur, VekLayDownCrvSur,
                           VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  void SetLayDownDistance(double distance) override { To(&Op::SetLayDownDistance, distance); }
  void SetExpandDomain(bool on) override { To(&Op::SetExpandDomain, on); }
  void SetKeepInvariantInputCurveMode(bool on) override { To(&Op::SetKeepInvariantInputCurveMode, on); }
  bool GetResultFlag() const override { return To(&Op::GetResultFlag); }
  void BeginningCurve() override { To(&Op::BeginningCurve); }
  bool NextCurve() override { return To(&Op::NextCurve); }
  VekPCurve* GetCurve(VekSurface*& support, VekCrvLimits& limits) override {
    return To(&Op::GetCurve, support, limits);
  }
  int GetInputCurveIndex() const override { return To(&Op::GetInputCurveIndex); }
  double GetMaxDistance(int& curve, int& iu, int& iv) const override { return To(&Op::GetMaxDistance, curve, iu, iv); }
  double GetLayDownDistance(int& curve, int& surface) const override {
    return Call([&](Op& op) { return op.GetLayDownDistance(curve, surface); });
  }
  double GetLayDownDistance(int& curve) const override {
    return Call([&](Op& op) { return op.GetLayDownDistance(curve); });
  }
  double GetLayDownDistance() const override {
    return Call([&](Op& op) { return op.GetLayDownDistance(); });
  }
};
