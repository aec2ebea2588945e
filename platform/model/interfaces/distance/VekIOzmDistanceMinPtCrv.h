#pragma once

#include "VekCrvParam.h"
#include "VekIOzmOperator.h"

class VekCrvLimits;
class VekMathPoint;
class VekPointOnCurve;

// The public interface of VekDistanceMinPtCrv, whose header describes each operation.
class PELMORA_EXPORT VekIOzmDistanceMinPtCrv : public VekIOzmOperator {
 public:
  virtual double GetDistance() = 0;
  virtual VekCrvParam GetParam() = 0;
  virtual VekPointOnCurve* GetPointOnCurve() = 0;
  virtual void SetLimits(const VekCrvLimits& limits) = 0;
  virtual void SetPoint(const VekMathPoint& point) = 0;
};

inline constexpr GUID IID_VekIOzmDistanceMinPtCrv = VekMakeInterfaceId("VekIOzmDistanceMinPtCrv");
