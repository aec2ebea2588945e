#pragma once

#include "VekForwarding.h"
#include "VekIPGMExtractSameTangent.h"
#include "VekIPGMOperatorImpl.h"
#include "pelmora/comparison/VekExtractSameTangent.h"

class VekIPGMExtractSameTangentImpl
    : public VekForwarding<VekIPGMExtractSameTangentImpl, VekIPGMExtractSameTangent, IID_VekIPGMExtractSameTangent,
                           VekExtractSameTangent, VekIPGMOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  int GetNumberOfPoints() const override { return To(&Op::GetNumberOfPoints); }
  void BeginningPoint() override { To(&Op::BeginningPoint); }
  bool NextPoint() override { return To(&Op::NextPoint); }
  void GetParam(VekCrvParam& param) const override { To(&Op::GetParam, param); }
  VekPointOnCurve* GetPointOnCurve() override { return To(&Op::GetPointOnCurve); }
  VekCartesianPoint* GetCartesianPoint() override { return To(&Op::GetCartesianPoint); }
  void SetLimits(const VekCrvLimits& limits) override { To(&Op::SetLimits, limits); }
};
