#pragma once

#include "VekForwarding.h"
#include "VekIPGMTwistAnalysis.h"
#include "pelmora/extension/VekTwistAnalysis.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

class VekIPGMTwistAnalysisImpl
    : public VekForwarding<VekIPGMTwistAnalysisImpl, VekIPGMTwistAnalysis, IID_VekIPGMTwistAnalysis, VekTwistAnalysis,
                           VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  void SetCurvatureThreshold(double curvature) override { To(&Op::SetCurvatureThreshold, curvature); }
  void SetRecordMaxCurvature() override { To(&Op::SetRecordMaxCurvature); }
  bool IsTwisted() override { return To(&Op::IsTwisted); }
  bool GetMaxCurvature(double& curvature) override { return To(&Op::GetMaxCurvature, curvature); }
  void GetTwistUV(double& u, double& v) override { To(&Op::GetTwistUV, u, v); }
  void SetSearchAllTwist(bool all) override { To(&Op::SetSearchAllTwist, all); }
  void GetTwistUVs(bool& filled, VekRawColldouble& uv) override { To(&Op::GetTwistUVs, filled, uv); }
  void SetActiveOptimizedGridEval(int mode) override { To(&Op::SetActiveOptimizedGridEval, mode); }
  void SetDirectMode(int mode) override { To(&Op::SetDirectMode, mode); }
  void SetTipsProcess(int mode) override { To(&Op::SetTipsProcess, mode); }
  int RunOperator() override { return To(&Op::RunOperator); }
};
