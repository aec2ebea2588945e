#pragma once

#include "VekCrvParam.h"
#include "VekIPGMOperator.h"

class VekCrvLimits;
class VekMathPoint;
class VekPointOnCurve;

// The protected interface of VekDistanceMinPtCrv, whose header describes each operation.
class PELMORA_EXPORT VekIPGMDistanceMinPtCrv : public VekIPGMOperator {
 public:
  virtual double GetDistance() = 0;
  virtual VekCrvParam GetParam() = 0;
  virtual VekPointOnCurve* GetPointOnCurve() = 0;
  virtual double GetMultiFormParam() = 0;
  virtual void SetLimits(const VekCrvLimits& limits) = 0;
  virtual void SetPoint(const VekMathPoint& point) = 0;
  virtual void SetMaxDistance(double distance) = 0;
  virtual void SetPointWithInit(const VekMathPoint& point, const VekCrvParam& start) = 0;
  virtual bool IsSolution() = 0;
};

inline constexpr GUID IID_VekIPGMDistanceMinPtCrv = VekMakeInterfaceId("VekIPGMDistanceMinPtCrv");
