#pragma once

#include "VekForwarding.h"
#include "VekIOzmEdgeCurveComputation.h"
#include "VekIOzmOperatorImpl.h"
#include "VekIPGMEdgeCurveComputation.h"
#include "VekIPGMOperatorImpl.h"
#include "pelmora/comparison/VekEdgeCurveComputation.h"

// What both interfaces of the operator forward to it.
template <class Base>
class VekEdgeCurveComputationForwards : public Base {
 public:
  using Base::Base;
  using Base::To;
  using typename Base::Op;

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

using VekIOzmEdgeCurveComputationImpl =
    VekForwardingAll<VekEdgeCurveComputationForwards, VekIOzmEdgeCurveComputation, IID_VekIOzmEdgeCurveComputation,
                     VekEdgeCurveComputation, VekIOzmOperatorImpl>;

class VekIPGMEdgeCurveComputationImpl
    : public VekEdgeCurveComputationForwards<
          VekForwarding<VekIPGMEdgeCurveComputationImpl, VekIPGMEdgeCurveComputation, IID_VekIPGMEdgeCurveComputation,
                        VekEdgeCurveComputation, VekIPGMOperatorImpl>> {
 public:
  using VekEdgeCurveComputationForwards::VekEdgeCurveComputationForwards;

  void SetEdgeCurve(VekEdgeCurve* edgeCurve1, VekEdgeCurve* edgeCurve2) override {
    To(&Op::SetEdgeCurve, edgeCurve1, edgeCurve2);
  }
  void SetDetectInvalidMergedCurve() override { To(&Op::SetDetectInvalidMergedCurve); }
  void SetNoCreateMergedCurve() override { To(&Op::SetNoCreateMergedCurve); }
  bool IsMergedCurveComputed(double& gap) const override { return To(&Op::IsMergedCurveComputed, gap); }
  void SetNonExtremityTest() override { To(&Op::SetNonExtremityTest); }
  VekMapX* GetMapX() override { return To(&Op::GetMapX); }
};
