#pragma once

#include "VekForwarding.h"
#include "VekIPGMOperatorImpl.h"
#include "VekIPGMTangentLinePtPCrv.h"
#include "pelmora/construction/VekTangentLinePtPCrv.h"

class VekIPGMTangentLinePtPCrvImpl
    : public VekForwarding<VekIPGMTangentLinePtPCrvImpl, VekIPGMTangentLinePtPCrv, IID_VekIPGMTangentLinePtPCrv,
                           VekTangentLinePtPCrv, VekIPGMOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  short IsSingular() const override { return To(&Op::IsSingular); }
  int GetNumberOfTangentLines() const override { return To(&Op::GetNumberOfTangentLines); }
  void BeginningTangentLine() override { To(&Op::BeginningTangentLine); }
  bool NextTangentLine() override { return To(&Op::NextTangentLine); }
  VekPointOnCurve* GetPointOnPCurve(short& singular, short& confused) override {
    return To(&Op::GetPointOnPCurve, singular, confused);
  }
  VekPLine* GetPLine() override { return To(&Op::GetPLine); }
  VekLine* GetLine() override { return To(&Op::GetLine); }
  void SetPCurve(const VekPCurve* curve) override { To(&Op::SetPCurve, curve); }
  void SetPoint(const VekPointOnSurface* point) override { To(&Op::SetPoint, point); }
  void SetLimits(const VekCrvLimits& limits) override { To(&Op::SetLimits, limits); }
};
