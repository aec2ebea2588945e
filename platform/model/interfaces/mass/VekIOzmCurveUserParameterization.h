#pragma once

#include "VekIOzmGeoOperator.h"

class VekCrvLimits;
class VekCurve;

// The public interface of VekCurveUserParameterization, whose header describes each operation.
class PELMORA_EXPORT VekIOzmCurveUserParameterization : public VekIOzmGeoOperator {
 public:
  virtual VekCurve* GetResult(VekCrvLimits& limits) = 0;
};

inline constexpr GUID IID_VekIOzmCurveUserParameterization = VekMakeInterfaceId("VekIOzmCurveUserParameterization");
