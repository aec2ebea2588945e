#pragma once

#include "VekForwarding.h"
#include "VekIPGMCombiViewPCrv.h"
#include "VekIPGMOperatorImpl.h"
#include "pelmora/curve_tools/VekCombiViewPCrv.h"

class VekIPGMCombiViewPCrvImpl : public VekForwarding<VekIPGMCombiViewPCrvImpl, VekIPGMCombiViewPCrv,
                                                      IID_VekIPGMCombiViewPCrv, VekCombiViewPCrv, VekIPGMOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  void SetLimits(const VekPCurve* pcurve, const VekCrvLimits& limits) override { To(&Op::SetLimits, pcurve, limits); }
  int GetNumberOfCurves() const override { return To(&Op::GetNumberOfCurves); }
  void BeginningCurve() override { To(&Op::BeginningCurve); }
  bool NextCurve() override { return To(&Op::NextCurve); }
  VekPCurve* GetPCurve(VekCrvLimits& limits) const override { return To(&Op::GetPCurve, limits); }
  int GetNumberOfPoints() const override { return To(&Op::GetNumberOfPoints); }
  void BeginningPoint() override { To(&Op::BeginningPoint); }
  bool NextPoint() override { return To(&Op::NextPoint); }
  VekPointOnSurface* GetPoint() override { return To(&Op::GetPoint); }
};
