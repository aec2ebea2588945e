#pragma once

#include "VekIPGMOperator.h"
#include "VekPointPositionOnCurve.h"

class VekCrvLimits;
class VekCrvParam;
class VekPointOnCurve;
class VekPointOnEdgeCurve;
class VekSurParam;

// The protected interface of VekInclusionPtPCrv, whose header describes each operation.
class PELMORA_EXPORT VekIPGMInclusionPtPCrv : public VekIPGMOperator {
 public:
  virtual void SetTolerance(double tolerance) = 0;
  virtual void SetSurParam(const VekSurParam& place) = 0;
  virtual int GetNumberOfPoints() = 0;
  virtual void BeginningPoint() = 0;
  virtual unsigned char NextPoint() = 0;
  virtual VekPointOnEdgeCurve* GetPointOnEdgeCurve() = 0;
  virtual VekPointOnCurve* GetPointOnCurve() = 0;
  virtual void GetParam(VekCrvParam& param) = 0;
  virtual double GetDistance() = 0;
  virtual VekPointPositionOnCurve GetPointPosition() = 0;
  virtual int GetSide() = 0;
  virtual void SetLimits(const VekCrvLimits& limits) = 0;
  virtual double GetTolerance() = 0;
};

inline constexpr GUID IID_VekIPGMInclusionPtPCrv = VekMakeInterfaceId("VekIPGMInclusionPtPCrv");
