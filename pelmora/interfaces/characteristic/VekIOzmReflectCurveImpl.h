#pragma once

#include "VekForwarding.h"
#include "VekIOzmGeoOperatorImpl.h"
#include "VekIOzmReflectCurve.h"
#include "pelmora/characteristic/VekReflectCurve.h"

class VekIOzmReflectCurveImpl : public VekForwarding<VekIOzmReflectCurveImpl, VekIOzmReflectCurve,
                                                     IID_VekIOzmReflectCurve, VekReflectCurve, VekIOzmGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  void BeginningCurve() override { To(&Op::BeginningCurve); }
  uchar NextCurve() override { return To(&Op::NextCurve); }
  VekPCurve* GetPCurve() override { return To(&Op::GetPCurve); }
  VekPCurve* GetCurve() override { return To(&Op::GetCurve); }
  int GetNumberOfPCurves() override { return To(&Op::GetNumberOfPCurves); }
  void SetLimits(const VekSurLimits* limits) override { To(&Op::SetLimits, limits); }
};
