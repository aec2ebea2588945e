#pragma once

#include "VekIPGMOperator.h"

class VekCrvLimits;
class VekCurve;
class VekPCurve;
class VekPointOnCurve;

// The protected interface of VekCornerPCrvPCrv, whose header describes each operation.
class PELMORA_EXPORT VekIPGMCornerPCrvPCrv : public VekIPGMOperator {
 public:
  virtual int GetNumberOfCorners() const = 0;
  virtual void BeginningCorner() = 0;
  virtual bool NextCorner() = 0;
  virtual VekPointOnCurve* GetPointOnPCurve(const VekPCurve* curve) = 0;
  virtual VekPCurve* GetCircle() = 0;
  virtual VekCurve* GetCircleCurve() = 0;
  virtual void SetLimits(const VekPCurve* curve, const VekCrvLimits& limits) = 0;
  virtual void SetLimits(const VekCrvLimits& first, const VekCrvLimits& second) = 0;
  virtual bool HasConfusion() const = 0;
  virtual void SetKeepTooShortCircle() = 0;
};

inline constexpr GUID IID_VekIPGMCornerPCrvPCrv = VekMakeInterfaceId("VekIPGMCornerPCrvPCrv");
