#pragma once

#include "VekForwarding.h"
#include "VekIPGMConnectCheckerInterfaceOfCurves.h"
#include "VekIPGMOperatorImpl.h"
#include "pelmora/comparison/VekConnectCheckerInterfaceOfCurves.h"

class VekIPGMConnectCheckerInterfaceOfCurvesImpl
    : public VekForwarding<VekIPGMConnectCheckerInterfaceOfCurvesImpl, VekIPGMConnectCheckerInterfaceOfCurves,
                           IID_VekIPGMConnectCheckerInterfaceOfCurves, VekConnectCheckerInterfaceOfCurves,
                           VekIPGMOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  bool IsRunOK() const override { return To(&Op::IsRunOK); }
  void SetNewSpecs(short isOn) override { To(&Op::SetNewSpecs, isOn); }
  void SetTypeOfEvaluation(int bits) override { To(&Op::SetTypeOfEvaluation, bits); }
  void SetCurvatureTolerances(double low, double high) override { To(&Op::SetCurvatureTolerances, low, high); }
  double GetDistance() const override { return To(&Op::GetDistance); }
  double GetAngle() const override { return To(&Op::GetAngle); }
  double GetCurvature() const override { return To(&Op::GetCurvature); }
  int GetOverlap() const override { return To(&Op::GetOverlap); }
  void GetNormal(VekMathVector& normal) const override { To(&Op::GetNormal, normal); }
  int GetCurvatureAndAngle(double& curvature, double& alpha) const override {
    return To(&Op::GetCurvatureAndAngle, curvature, alpha);
  }
  int GetCurvatureErrorAndDelta(double& delta, double* error) const override {
    return To(&Op::GetCurvatureErrorAndDelta, delta, error);
  }
  int GetCurvatureCombAngle(double& angle) const override { return To(&Op::GetCurvatureCombAngle, angle); }
  bool IsSingular(int side) const override { return To(&Op::IsSingular, side); }
};
