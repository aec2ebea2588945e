#pragma once

#include "VekBasicTypes.h"
#include "VekIOzmGeoOperator.h"

class VekPCurve;
class VekSurLimits;

// The public interface of VekReflectCurve, whose header describes each operation.
class PELMORA_EXPORT VekIOzmReflectCurve : public VekIOzmGeoOperator {
 public:
  virtual void BeginningCurve() = 0;
  virtual uchar NextCurve() = 0;
  virtual VekPCurve* GetPCurve() = 0;
  virtual VekPCurve* GetCurve() = 0;
  virtual int GetNumberOfPCurves() = 0;
  virtual void SetLimits(const VekSurLimits* limits) = 0;
};

inline constexpr GUID IID_VekIOzmReflectCurve = VekMakeInterfaceId("VekIOzmReflectCurve");
