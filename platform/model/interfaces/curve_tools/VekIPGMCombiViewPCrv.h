#pragma once

#include "VekIPGMOperator.h"

class VekCrvLimits;
class VekPCurve;
class VekPointOnSurface;

// The protected interface of the operator that draws a third view from two.
class PELMORA_EXPORT VekIPGMCombiViewPCrv : public VekIPGMOperator {
 public:
  virtual void SetLimits(const VekPCurve* pcurve, const VekCrvLimits& limits) = 0;
  virtual int GetNumberOfCurves() const = 0;
  virtual void BeginningCurve() = 0;
  virtual bool NextCurve() = 0;
  virtual VekPCurve* GetPCurve(VekCrvLimits& limits) const = 0;
  virtual int GetNumberOfPoints() const = 0;
  virtual void BeginningPoint() = 0;
  virtual bool NextPoint() = 0;
  virtual VekPointOnSurface* GetPoint() = 0;
};

inline constexpr GUID IID_VekIPGMCombiViewPCrv = VekMakeInterfaceId("VekIPGMCombiViewPCrv");
