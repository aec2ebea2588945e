#pragma once

#include "VekBasicTypes.h"
#include "VekIPGMOperator.h"

// The protected interface of VekConnectCheckerInterfaceOfCurveSurface, whose header describes each operation.
class PELMORA_EXPORT VekIPGMConnectCheckerInterfaceOfCurveSurface : public VekIPGMOperator {
 public:
  virtual bool IsRunOK() const = 0;
  virtual void SetTypeOfEvaluation(int bits) = 0;
  virtual void SetCurvatureTolerances(double low, double high) = 0;
  virtual double GetDistance() const = 0;
  virtual double GetAngle() const = 0;
  virtual int GetCurvatureAndConvexity(double& fraction, uchar& sameConvexity) const = 0;
  virtual int GetCurvatureDeviation(double& deviation, uchar& sameConvexity) const = 0;
};

inline constexpr GUID IID_VekIPGMConnectCheckerInterfaceOfCurveSurface =
    VekMakeInterfaceId("VekIPGMConnectCheckerInterfaceOfCurveSurface");
