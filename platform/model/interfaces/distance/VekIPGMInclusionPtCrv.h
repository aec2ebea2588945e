#pragma once

#include "VekCrvParam.h"
#include "VekIPGMOperator.h"
#include "VekPointPositionOnCurve.h"

class VekCrvLimits;
class VekMathPoint;
class VekPointOnCurve;
class VekPointOnEdgeCurve;

// The protected interface of VekInclusionPtCrv, whose header describes each operation.
class PELMORA_EXPORT VekIPGMInclusionPtCrv : public VekIPGMOperator {
 public:
  virtual int GetNumberOfPoints() = 0;
  virtual void BeginningPoint() = 0;
  virtual bool NextPoint() = 0;
  virtual VekPointOnEdgeCurve* GetPointOnEdgeCurve() = 0;
  virtual VekPointOnCurve* GetPointOnCurve() = 0;
  virtual VekCrvParam GetParam() = 0;
  virtual double GetDistance() = 0;
  virtual void SetLimits(const VekCrvLimits& limits) = 0;
  virtual void SetPoint(const VekMathPoint& point) = 0;
  virtual VekPointPositionOnCurve GetPointPosition() = 0;  // GetPositionOnCurve there
  virtual double GetTolerance() = 0;
  virtual void SetTolerance(double tolerance) = 0;
};

inline constexpr GUID IID_VekIPGMInclusionPtCrv = VekMakeInterfaceId("VekIPGMInclusionPtCrv");
