#pragma once

#include "VekForwarding.h"
#include "VekIPGMUnfoldCreaseCurveToExtrudeProfile.h"
#include "pelmora/civil/VekUnfoldCreaseCurveToExtrudeProfile.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

class VekIPGMUnfoldCreaseCurveToExtrudeProfileImpl
    : public VekForwarding<VekIPGMUnfoldCreaseCurveToExtrudeProfileImpl, VekIPGMUnfoldCreaseCurveToExtrudeProfile,
                           IID_VekIPGMUnfoldCreaseCurveToExtrudeProfile, VekUnfoldCreaseCurveToExtrudeProfile,
                           VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  void SetLimits(const VekCrvLimits& limits) override { To(&Op::SetLimits, limits); }
  void SetR(const double& R) override { To(&Op::SetR, R); }
  long GetRunDiagnostic() const override { return To(&Op::GetRunDiagnostic); }
  long GetInvalidHDerivative(VekCrvParam* place) const override { return To(&Op::GetInvalidHDerivative, place); }
  long GetResult(VekCurve*& result) override { return To(&Op::GetResult, result); }
  long GetPCurveResult(VekPCurve*& result) override { return To(&Op::GetPCurveResult, result); }
};
