#pragma once

#include "VekBasicTypes.h"
#include "VekIPGMGeoOperator.h"
#include "VekReflectCurveSign.h"

class VekPCurve;
class VekSurLimits;

// The protected interface of VekReflectCurve, whose header describes each operation.
class PELMORA_EXPORT VekIPGMReflectCurve : public VekIPGMGeoOperator {
 public:
  virtual void BeginningCurve() = 0;
  virtual uchar NextCurve() = 0;
  virtual VekPCurve* GetPCurve() = 0;
  virtual VekPCurve* GetCurve() = 0;
  virtual VekReflectCurveSign GetSignatureOn() = 0;
  virtual int GetNumberOfPCurves() = 0;
  virtual void SetLimits(const VekSurLimits* limits) = 0;
  virtual void BeginningSurface() = 0;
  virtual uchar NextSurface() = 0;
  virtual void GetEndPointIndexes(int& start, int& end) = 0;
  virtual int GetIntrinsicSignatureOn() = 0;
};

inline constexpr GUID IID_VekIPGMReflectCurve = VekMakeInterfaceId("VekIPGMReflectCurve");
