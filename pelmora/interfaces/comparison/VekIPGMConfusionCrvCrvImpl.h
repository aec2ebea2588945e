#pragma once

#include "VekForwarding.h"
#include "VekIPGMConfusionCrvCrv.h"
#include "pelmora/comparison/VekConfusionCrvCrv.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

class VekIPGMConfusionCrvCrvImpl
    : public VekForwarding<VekIPGMConfusionCrvCrvImpl, VekIPGMConfusionCrvCrv, IID_VekIPGMConfusionCrvCrv,
                           VekConfusionCrvCrv, VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  bool GetConfusion() const override { return To(&Op::GetConfusion); }
  void FillParamMapping(VekMathSetOfPointsND* pairs) override {
    Call([&](Op& op) { op.FillParamMapping(pairs); });
  }
  double GetMaxGap() const override { return To(&Op::GetMaxGap); }
  bool CheckSampledConfusion(double tolerance) override { return To(&Op::CheckSampledConfusion, tolerance); }
  bool GetUnverifiedConfusion() const override { return To(&Op::GetUnverifiedConfusion); }
  int ResetResults() override { return To(&Op::ResetResults); }
  void SetDefaultOptions() override { To(&Op::SetDefaultOptions); }
  void SetReducedStep() override { To(&Op::SetReducedStep); }
  void SetDetectInvalidMergedCurve() override { To(&Op::SetDetectInvalidMergedCurve); }
  void UnsetOnlyPropagation() override { To(&Op::UnsetOnlyPropagation); }
  void UnsetVerificationTest() override { To(&Op::UnsetVerificationTest); }
  void SetNonExtremityTest() override { To(&Op::SetNonExtremityTest); }
  void SetParams(const VekCrvParam& start1, const VekCrvParam& end1, const VekCrvParam& start2,
                 const VekCrvParam& end2) override {
    To(&Op::SetParams, start1, end1, start2, end2);
  }
};
