#pragma once

#include "VekIPGMOperator.h"

class VekMathVector;

// The protected interface of VekConnectCheckerInterfaceOfCurves, whose header describes each operation.
class PELMORA_EXPORT VekIPGMConnectCheckerInterfaceOfCurves : public VekIPGMOperator {
 public:
  virtual bool IsRunOK() const = 0;
  virtual void SetNewSpecs(short isOn) = 0;
  virtual void SetTypeOfEvaluation(int bits) = 0;
  virtual void SetCurvatureTolerances(double low, double high) = 0;
  virtual double GetDistance() const = 0;
  virtual double GetAngle() const = 0;
  virtual double GetCurvature() const = 0;
  virtual int GetOverlap() const = 0;
  virtual void GetNormal(VekMathVector& normal) const = 0;
  virtual int GetCurvatureAndAngle(double& curvature, double& alpha) const = 0;
  virtual int GetCurvatureErrorAndDelta(double& delta, double* error = nullptr) const = 0;
  virtual int GetCurvatureCombAngle(double& angle) const = 0;
  virtual bool IsSingular(int side) const = 0;
};

inline constexpr GUID IID_VekIPGMConnectCheckerInterfaceOfCurves =
    VekMakeInterfaceId("VekIPGMConnectCheckerInterfaceOfCurves");
