#pragma once

#include "VekIPGMOperator.h"
#include "VekIsoParameter.h"

class VekSurLimits;
class VekSurParamTrivialReport;

// The protected interface of VekSurfaceClosure, whose header describes each operation.
class PELMORA_EXPORT VekIPGMSurfaceClosure : public VekIPGMOperator {
 public:
  virtual void SetLimits(const VekSurLimits& limits) = 0;
  virtual void SetIsoparType(VekIsoParameter type) = 0;
  virtual bool IsClosedG0() = 0;
  virtual bool IsClosedG1() = 0;
  virtual VekSurParamTrivialReport* GetParamReport() = 0;
};

inline constexpr GUID IID_VekIPGMSurfaceClosure = VekMakeInterfaceId("VekIPGMSurfaceClosure");
