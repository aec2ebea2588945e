#pragma once

#include "VekForwarding.h"
#include "VekIPGMConnectCheckerInterfaceOfCurveSurface.h"
#include "VekIPGMOperatorImpl.h"
#include "pelmora/comparison/VekConnectCheckerInterfaceOfCurveSurface.h"

class VekIPGMConnectCheckerInterfaceOfCurveSurfaceImpl
    : public VekForwarding<VekIPGMConnectCheckerInterfaceOfCurveSurfaceImpl,
                           VekIPGMConnectCheckerInterfaceOfCurveSurface,
                           IID_VekIPGMConnectCheckerInterfaceOfCurveSurface, VekConnectCheckerInterfaceOfCurveSurface,
                           VekIPGMOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  bool IsRunOK() const override { return To(&Op::IsRunOK); }
  void SetTypeOfEvaluation(int bits) override { To(&Op::SetTypeOfEvaluation, bits); }
  void SetCurvatureTolerances(double low, double high) override { To(&Op::SetCurvatureTolerances, low, high); }
  double GetDistance() const override { return To(&Op::GetDistance); }
  double GetAngle() const override { return To(&Op::GetAngle); }
  int GetCurvatureAndConvexity(double& fraction, uchar& sameConvexity) const override {
    return To(&Op::GetCurvatureAndConvexity, fraction, sameConvexity);
  }
  int GetCurvatureDeviation(double& deviation, uchar& sameConvexity) const override {
    return To(&Op::GetCurvatureDeviation, deviation, sameConvexity);
  }
};
