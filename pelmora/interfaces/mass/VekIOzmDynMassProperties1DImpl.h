#pragma once

#include "VekForwarding.h"
#include "VekIOzmDynMassProperties1D.h"
#include "VekIOzmOperatorImpl.h"
#include "pelmora/mass/VekDynMassProperties1D.h"

class VekIOzmDynMassProperties1DImpl
    : public VekForwarding<VekIOzmDynMassProperties1DImpl, VekIOzmDynMassProperties1D, IID_VekIOzmDynMassProperties1D,
                           VekDynMassProperties1D, VekIOzmOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  VekCrvParam GetParamFromLength(const VekCrvParam& start, const double& length) override {
    return To(&Op::GetParamFromLength, start, length);
  }
  double GetLengthFromParams(const VekCrvParam& first, const VekCrvParam& second) const override {
    return To(&Op::GetLengthFromParams, first, second);
  }
  double GetLength() const override { return To(&Op::GetLength); }
};
