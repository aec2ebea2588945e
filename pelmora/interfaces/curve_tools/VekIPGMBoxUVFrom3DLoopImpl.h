#pragma once

#include "VekForwarding.h"
#include "VekIPGMBoxUVFrom3DLoop.h"
#include "pelmora/curve_tools/VekBoxUVFrom3DLoop.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

class VekIPGMBoxUVFrom3DLoopImpl
    : public VekForwarding<VekIPGMBoxUVFrom3DLoopImpl, VekIPGMBoxUVFrom3DLoop, IID_VekIPGMBoxUVFrom3DLoop,
                           VekBoxUVFrom3DLoop, VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  void AddCurve(VekCurve* curve, const VekCrvLimits& limits) override { To(&Op::AddCurve, curve, limits); }
  uchar GetRunned() const override { return To(&Op::GetRunned); }
  uchar GetDiagnostic() const override { return To(&Op::GetDiagnostic); }
  uchar GetTypeOfCurves() const override { return To(&Op::GetTypeOfCurves); }
  void GetBoxUV(VekMathBox2D& box) const override { To(&Op::GetBoxUV, box); }
  void GetPatchesNumber(int a, int b, int c, int d) override { To(&Op::GetPatchesNumber, a, b, c, d); }
  void SetTolerance(double tolerance) override { To(&Op::SetTolerance, tolerance); }
};
