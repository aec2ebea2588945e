#pragma once

#include "VekIPGMOperator.h"

class VekCrvLimits;
class VekLine;
class VekPCurve;
class VekPLine;
class VekPointOnCurve;
class VekPointOnSurface;

// The protected interface of VekTangentLinePtPCrv, whose header describes each operation.
class PELMORA_EXPORT VekIPGMTangentLinePtPCrv : public VekIPGMOperator {
 public:
  virtual short IsSingular() const = 0;
  virtual int GetNumberOfTangentLines() const = 0;
  virtual void BeginningTangentLine() = 0;
  virtual bool NextTangentLine() = 0;
  virtual VekPointOnCurve* GetPointOnPCurve(short& singular, short& confused) = 0;
  virtual VekPLine* GetPLine() = 0;
  virtual VekLine* GetLine() = 0;
  virtual void SetPCurve(const VekPCurve* curve) = 0;
  virtual void SetPoint(const VekPointOnSurface* point) = 0;
  virtual void SetLimits(const VekCrvLimits& limits) = 0;
};

inline constexpr GUID IID_VekIPGMTangentLinePtPCrv = VekMakeInterfaceId("VekIPGMTangentLinePtPCrv");
