#pragma once

#include "VekIPGMGeoOperator.h"

class VekCrvLimits;
class VekCurve;

// The protected interface of VekCurveUserParameterization, whose header describes each operation.
class PELMORA_EXPORT VekIPGMCurveUserParameterization : public VekIPGMGeoOperator {
 public:
  virtual VekCurve* GetResult(VekCrvLimits& limits) = 0;
};

inline constexpr GUID IID_VekIPGMCurveUserParameterization = VekMakeInterfaceId("VekIPGMCurveUserParameterization");
