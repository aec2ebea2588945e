#pragma once

#include "VekForwarding.h"
#include "VekIOzmGeoOperatorImpl.h"
#include "VekIOzmReflectCurve.h"
#include "VekIPGMReflectCurve.h"
#include "pelmora/characteristic/VekReflectCurve.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

// What both interfaces of the operator forward to it.
template <class Base>
class VekReflectCurveForwards : public Base {
 public:
  using Base::Base;
  using Base::To;
  using typename Base::Op;

  void BeginningCurve() override { To(&Op::BeginningCurve); }
  uchar NextCurve() override { return To(&Op::NextCurve); }
  VekPCurve* GetPCurve() override { return To(&Op::GetPCurve); }
  VekPCurve* GetCurve() override { return To(&Op::GetCurve); }
  int GetNumberOfPCurves() override { return To(&Op::GetNumberOfPCurves); }
  void SetLimits(const VekSurLimits* limits) override { To(&Op::SetLimits, limits); }
};

using VekIOzmReflectCurveImpl = VekForwardingAll<VekReflectCurveForwards, VekIOzmReflectCurve, IID_VekIOzmReflectCurve,
                                                 VekReflectCurve, VekIOzmGeoOperatorImpl>;

class VekIPGMReflectCurveImpl
    : public VekReflectCurveForwards<VekForwarding<VekIPGMReflectCurveImpl, VekIPGMReflectCurve,
                                                   IID_VekIPGMReflectCurve, VekReflectCurve, VekIPGMGeoOperatorImpl>> {
 public:
  using VekReflectCurveForwards::VekReflectCurveForwards;

  VekReflectCurveSign GetSignatureOn() override { return To(&Op::GetSignatureOn); }
  void BeginningSurface() override { To(&Op::BeginningSurface); }
  uchar NextSurface() override { return To(&Op::NextSurface); }
  void GetEndPointIndexes(int& start, int& end) override { To(&Op::GetEndPointIndexes, start, end); }
  int GetIntrinsicSignatureOn() override { return To(&Op::GetIntrinsicSignatureOn); }
};
