#pragma once

#include "VekForwarding.h"
#include "VekIPGMConvertCurveToCanonic.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"
#include "pelmora/recognition/VekConvertCurveToCanonic.h"

class VekIPGMConvertCurveToCanonicImpl
    : public VekForwarding<VekIPGMConvertCurveToCanonicImpl, VekIPGMConvertCurveToCanonic,
                           IID_VekIPGMConvertCurveToCanonic, VekConvertCurveToCanonic, VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  VekCurve* GetResult(VekCrvLimits& limits) override { return To(&Op::GetResult, limits); }
  VekPCurve* GetPResult(int& orientation, VekCrvLimits& limits) override {
    return To(&Op::GetPResult, orientation, limits);
  }
  void SetRecognitionMode(unsigned char mode) override { To(&Op::SetRecognitionMode, mode); }
  void SetTolerance(double tolerance) override { To(&Op::SetTolerance, tolerance); }
};
