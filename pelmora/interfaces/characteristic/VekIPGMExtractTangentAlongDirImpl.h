#pragma once

#include "VekForwarding.h"
#include "VekIPGMExtractTangentAlongDir.h"
#include "VekIPGMOperatorImpl.h"
#include "pelmora/characteristic/VekExtractTangentAlongDir.h"

class VekIPGMExtractTangentAlongDirImpl
    : public VekForwarding<VekIPGMExtractTangentAlongDirImpl, VekIPGMExtractTangentAlongDir,
                           IID_VekIPGMExtractTangentAlongDir, VekExtractTangentAlongDir, VekIPGMOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  void SetCurve(VekCurve* curve) override { To(&Op::SetCurve, curve); }
  void SetLimits(VekPointOnCurve* start, VekPointOnCurve* end) override { To(&Op::SetLimits, start, end); }
  void SetDirection(const VekMathDirection& direction) override { To(&Op::SetDirection, direction); }
  void SetTolerance(double angle) override { To(&Op::SetTolerance, angle); }
  int GetNumberOfPoints() override { return To(&Op::GetNumberOfPoints); }
  int GetNumberOfCurves() override { return To(&Op::GetNumberOfCurves); }
  void BeginningPoint() override { To(&Op::BeginningPoint); }
  uchar NextPoint() override { return To(&Op::NextPoint); }
  VekPointOnCurve* GetPointOnCurve() override { return To(&Op::GetPointOnCurve); }
  void BeginningCurve() override { To(&Op::BeginningCurve); }
  uchar NextCurve() override { return To(&Op::NextCurve); }
  void GetPartOfCurves(VekCrvLimits& limits) override { To(&Op::GetPartOfCurves, limits); }
};
