/*
 * Makes a VekCurveToCanonic usable through the VekIPGMCurveToCanonic interface. Settings, the run
 * and the results go straight to the operator by member pointer, so this class stores nothing and
 * imposes no order of calls.
 */
#pragma once

#include "VekForwarding.h"
#include "VekIPGMCanonicalProjectionCrvSurImpl.h"
#include "VekIPGMCurveToCanonic.h"
#include "pelmora/recognition/VekCurveToCanonic.h"

class VekIPGMCurveToCanonicImpl
    : public VekForwarding<VekIPGMCurveToCanonicImpl, VekIPGMCurveToCanonic, IID_VekIPGMCurveToCanonic,
                           VekCurveToCanonic, VekIPGMCanonicalProjectionCrvSurImpl> {
 public:
  using VekForwarding::VekForwarding;

  VekCurve* GetResult(VekCrvLimits& limits) override { return To(&Op::GetResult, limits); }
  VekPCurve* GetPResult(int& orientation, VekCrvLimits& limits) override {
    return To(&Op::GetPResult, orientation, limits);
  }
  void SetLogicalMode(unsigned char mode) override { To(&Op::SetLogicalMode, mode); }
  void SetTolerance(double tolerance) override { To(&Op::SetTolerance, tolerance); }
  void SetSideContinuity(short continuity) override { To(&Op::SetSideContinuity, continuity); }
  void Set2DDetection(unsigned char isOn) override { To(&Op::Set2DDetection, isOn); }
  void SetRequestedType(unsigned int typeId) override { To(&Op::SetRequestedType, typeId); }
  /* The int comes back just as the operator gave it; it is not turned into an error here. */
  int RunOperator() override { return To(&Op::RunOperator); }
};
