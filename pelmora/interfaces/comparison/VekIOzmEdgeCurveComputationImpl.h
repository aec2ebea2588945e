#pragma once

#include "VekForwarding.h"
#include "VekIOzmEdgeCurveComputation.h"
#include "VekIOzmOperatorImpl.h"
#include "pelmora/comparison/VekEdgeCurveComputation.h"

class VekIOzmEdgeCurveComputationImpl
    : public VekForwarding<VekIOzmEdgeCurveComputationImpl, VekIOzmEdgeCurveComputation,
                           IID_VekIOzmEdgeCurveComputation, VekEdgeCurveComputation, VekIOzmOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  VekEdgeCurve* GetEdgeCurve() const override { return To(&Op::GetEdgeCurve); }
  void SetParams(const VekCrvParam& start1, const VekCrvParam& end1, const VekCrvParam& start2,
                 const VekCrvParam& end2) override {
    To(&Op::SetParams, start1, end1, start2, end2);
  }
  void SetLimits(const VekCrvLimits& limits1, const VekCrvLimits& limits2) override {
    To(&Op::SetLimits, limits1, limits2);
  }
  void SetMaxGap(double gap) override { To(&Op::SetMaxGap, gap); }
};
