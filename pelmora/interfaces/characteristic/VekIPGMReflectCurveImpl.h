#pragma once

#include "VekForwarding.h"
#include "VekIPGMReflectCurve.h"
#include "pelmora/characteristic/VekReflectCurve.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

class VekIPGMReflectCurveImpl : public VekForwarding<VekIPGMReflectCurveImpl, VekIPGMReflectCurve,
                                                     IID_VekIPGMReflectCurve, VekReflectCurve, VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  void BeginningCurve() override { To(&Op::BeginningCurve); }
  uchar NextCurve() override { return To(&Op::NextCurve); }
  VekPCurve* GetPCurve() override { return To(&Op::GetPCurve); }
  VekPCurve* GetCurve() override { return To(&Op::GetCurve); }
  VekReflectCurveSign GetSignatureOn() override { return To(&Op::GetSignatureOn); }
  int GetNumberOfPCurves() override { return To(&Op::GetNumberOfPCurves); }
  void SetLimits(const VekSurLimits* limits) override { To(&Op::SetLimits, limits); }
  void BeginningSurface() override { To(&Op::BeginningSurface); }
  uchar NextSurface() override { return To(&Op::NextSurface); }
  void GetEndPointIndexes(int& start, int& end) override { To(&Op::GetEndPointIndexes, start, end); }
  int GetIntrinsicSignatureOn() override { return To(&Op::GetIntrinsicSignatureOn); }
};
