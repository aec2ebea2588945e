#pragma once

#include "VekForwarding.h"
#include "VekIPGMRollLinesComputation.h"
#include "pelmora/curve_tools/VekRollLinesComputation.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

class VekIPGMRollLinesComputationImpl
    : public VekForwarding<VekIPGMRollLinesComputationImpl, VekIPGMRollLinesComputation,
                           IID_VekIPGMRollLinesComputation, VekRollLinesComputation, VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  void AddPointData(double a, double b, double c, const VekMathPoint2D& point, const VekMathVector2D& v1,
                    const VekMathVector2D& v2, uchar* accepted) override {
    To(&Op::AddPointData, a, b, c, point, v1, v2, accepted);
  }
  void SetNumberOfRollLines(int n) override { To(&Op::SetNumberOfRollLines, n); }
  void SetEnergyType(int type) override { To(&Op::SetEnergyType, type); }
  uchar GetDiagnostic(VekMathDiagnostic* diagnostic) const override { return To(&Op::GetDiagnostic, diagnostic); }
  void GetRollLine(int k, VekMathPoint2D& start, VekMathPoint2D& end, double& curvature,
                   double& relativeEnergy) const override {
    To(&Op::GetRollLine, k, start, end, curvature, relativeEnergy);
  }
};
