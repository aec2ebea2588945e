#pragma once

#include "VekForwarding.h"
#include "VekIPGMEdgeCurveComputation.h"
#include "VekIPGMOperatorImpl.h"
#include "pelmora/comparison/VekEdgeCurveComputation.h"

class VekIPGMEdgeCurveComputationImpl
    : public VekForwarding<VekIPGMEdgeCurveComputationImpl, VekIPGMEdgeCurveComputation,
                           IID_VekIPGMEdgeCurveComputation, VekEdgeCurveComputation, VekIPGMOperatorImpl> {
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
  void SetEdgeCurve(VekEdgeCurve* edgeCurve1, VekEdgeCurve* edgeCurve2) override {
    To(&Op::SetEdgeCurve, edgeCurve1, edgeCurve2);
  }
  void SetDetectInvalidMergedCurve() override { To(&Op::SetDetectInvalidMergedCurve); }
  void SetNoCreateMergedCurve() override { To(&Op::SetNoCreateMergedCurve); }
  bool IsMergedCurveComputed(double& gap) const override { return To(&Op::IsMergedCurveComputed, gap); }
  void SetNonExtremityTest() override { To(&Op::SetNonExtremityTest); }
  VekMapX* GetMapX() override { return To(&Op::GetMapX); }
};
