/*
 * Forwards the curve analysis calls to VekLocalAnalysis1D through To, which takes the address of a
 * method and rejects converted arguments at compile time. The getters carry no parameter; SetParam
 * hands it to the operator separately.
 */
#pragma once

#include "VekForwarding.h"
#include "VekIOzmLocalAnalysis1D.h"
#include "VekIOzmVirtualImpl.h"
#include "pelmora/analysis/VekLocalAnalysis1D.h"

class VekIOzmLocalAnalysis1DImpl
    : public VekForwarding<VekIOzmLocalAnalysis1DImpl, VekIOzmLocalAnalysis1D, IID_VekIOzmLocalAnalysis1D,
                           VekLocalAnalysis1D, VekIOzmVirtualImpl> {
 public:
  using VekForwarding::VekForwarding;

  double GetCurvature() override { return To(&Op::GetCurvature); }
  double GetTorsion() override { return To(&Op::GetTorsion); }
  int IsARegularParam() override { return To(&Op::IsARegularParam); }
  VekMathVector GetMainNormal() override { return To(&Op::GetMainNormal); }
  VekMathVector GetBiNormal() override { return To(&Op::GetBiNormal); }
  void SetParam(const VekCrvParam& param) override { To(&Op::SetParam, param); }
};
