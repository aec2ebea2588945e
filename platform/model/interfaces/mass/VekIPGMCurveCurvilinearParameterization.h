#pragma once

#include "VekIPGMGeoOperator.h"

class VekCrvLimits;
class VekCurve;

// The protected interface of VekCurveCurvilinearParameterization, whose header describes each operation.
class PELMORA_EXPORT VekIPGMCurveCurvilinearParameterization : public VekIPGMGeoOperator {
 public:
  virtual VekCurve* GetResult(VekCrvLimits& limits) = 0;
};

inline constexpr GUID IID_VekIPGMCurveCurvilinearParameterization =
    VekMakeInterfaceId("VekIPGMCurveCurvilinearParameterization");
