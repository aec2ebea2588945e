#pragma once

#include "VekCrvParam.h"
#include "VekIOzmOperator.h"

class VekCrvLimits;
class VekPointOnCurve;

// The public interface of VekInclusionPtCrv, whose header describes each operation.
class PELMORA_EXPORT VekIOzmInclusionPtCrv : public VekIOzmOperator {
 public:
  virtual int GetNumberOfPoints() = 0;
  virtual void BeginningPoint() = 0;
  virtual bool NextPoint() = 0;
  virtual VekPointOnCurve* GetPointOnCurve() = 0;
  virtual VekCrvParam GetParam() = 0;
  virtual double GetDistance() = 0;
  virtual void SetLimits(const VekCrvLimits& limits) = 0;
};

inline constexpr GUID IID_VekIOzmInclusionPtCrv = VekMakeInterfaceId("VekIOzmInclusionPtCrv");
