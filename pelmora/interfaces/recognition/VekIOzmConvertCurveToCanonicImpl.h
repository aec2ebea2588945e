/*
 * Gives the VekIOzmConvertCurveToCanonic interface its implementation by passing calls on to a
 * VekConvertCurveToCanonic through To, with no data of its own.
 */
#pragma once

#include "VekForwarding.h"
#include "VekIOzmConvertCurveToCanonic.h"
#include "VekIOzmGeoOperatorImpl.h"
#include "pelmora/recognition/VekConvertCurveToCanonic.h"

class VekIOzmConvertCurveToCanonicImpl
    : public VekForwarding<VekIOzmConvertCurveToCanonicImpl, VekIOzmConvertCurveToCanonic,
                           IID_VekIOzmConvertCurveToCanonic, VekConvertCurveToCanonic, VekIOzmGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  /* Hands back the pointer the operator returned; nothing here copies the curve or takes ownership
     of it. */
  VekCurve* GetResult(VekCrvLimits& limits) override { return To(&Op::GetResult, limits); }
  VekPCurve* GetPResult(int& orientation, VekCrvLimits& limits) override {
    return To(&Op::GetPResult, orientation, limits);
  }
  void SetRecognitionMode(unsigned char mode) override { To(&Op::SetRecognitionMode, mode); }
  void SetTolerance(double tolerance) override { To(&Op::SetTolerance, tolerance); }
};
