#pragma once

#include "VekBasicTypes.h"
#include "VekIPGMOperator.h"

class VekCrvLimits;
class VekCrvParam;
class VekPCurve;
class VekPointOnCurve;

// The protected interface of VekTriTangentPCrv, whose header describes each operation.
class PELMORA_EXPORT VekIPGMTriTangentPCrv : public VekIPGMOperator {
 public:
  virtual void SetLimits(const VekPCurve* curve, const VekCrvLimits& limits) = 0;
  virtual void SetRadiusLimits(double least, double largest) = 0;
  virtual int GetNumberOfPCircles() = 0;
  virtual void BeginningPCircle() = 0;
  virtual uchar NextPCircle() = 0;
  virtual VekPointOnCurve* GetPointOnPCurve(const VekPCurve* curve) = 0;
  virtual void GetSurParam(const VekPCurve* curve, VekCrvParam& param) = 0;
  virtual VekPCurve* GetPCircle() = 0;
};

inline constexpr GUID IID_VekIPGMTriTangentPCrv = VekMakeInterfaceId("VekIPGMTriTangentPCrv");
