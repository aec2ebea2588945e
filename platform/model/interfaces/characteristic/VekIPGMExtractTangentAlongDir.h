#pragma once

#include "VekBasicTypes.h"
#include "VekIPGMOperator.h"

class VekCrvLimits;
class VekCurve;
class VekMathDirection;
class VekPointOnCurve;

// The protected interface of VekExtractTangentAlongDir, whose header describes each operation.
class PELMORA_EXPORT VekIPGMExtractTangentAlongDir : public VekIPGMOperator {
 public:
  virtual void SetCurve(VekCurve* curve) = 0;
  virtual void SetLimits(VekPointOnCurve* start, VekPointOnCurve* end) = 0;
  virtual void SetDirection(const VekMathDirection& direction) = 0;
  virtual void SetTolerance(double angle) = 0;
  virtual int GetNumberOfPoints() = 0;
  virtual int GetNumberOfCurves() = 0;
  virtual void BeginningPoint() = 0;
  virtual uchar NextPoint() = 0;
  virtual VekPointOnCurve* GetPointOnCurve() = 0;
  virtual void BeginningCurve() = 0;
  virtual uchar NextCurve() = 0;
  virtual void GetPartOfCurves(VekCrvLimits& limits) = 0;
};

inline constexpr GUID IID_VekIPGMExtractTangentAlongDir = VekMakeInterfaceId("VekIPGMExtractTangentAlongDir");
