#pragma once

#include "VekForwarding.h"
#include "VekIPGMOperatorImpl.h"
#include "VekIPGMTriTangentPCrv.h"
#include "pelmora/construction/VekTriTangentPCrv.h"

class VekIPGMTriTangentPCrvImpl
    : public VekForwarding<VekIPGMTriTangentPCrvImpl, VekIPGMTriTangentPCrv, IID_VekIPGMTriTangentPCrv,
                           VekTriTangentPCrv, VekIPGMOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  void SetLimits(const VekPCurve* curve, const VekCrvLimits& limits) override { To(&Op::SetLimits, curve, limits); }
  void SetRadiusLimits(double least, double largest) override { To(&Op::SetRadiusLimits, least, largest); }
  int GetNumberOfPCircles() override { return To(&Op::GetNumberOfPCircles); }
  void BeginningPCircle() override { To(&Op::BeginningPCircle); }
  uchar NextPCircle() override { return To(&Op::NextPCircle); }
  VekPointOnCurve* GetPointOnPCurve(const VekPCurve* curve) override { return To(&Op::GetPointOnPCurve, curve); }
  void GetSurParam(const VekPCurve* curve, VekCrvParam& param) override { To(&Op::GetSurParam, curve, param); }
  VekPCurve* GetPCircle() override { return To(&Op::GetPCircle); }
};
