#pragma once

#include "VekIOzmGeoOperator.h"

class VekCrvLimits;
class VekCurve;

// The public interface of VekCurveCurvilinearParameterization, whose header describes each operation.
class PELMORA_EXPORT VekIOzmCurveCurvilinearParameterization : public VekIOzmGeoOperator {
 public:
  virtual VekCurve* GetResult(VekCrvLimits& limits) = 0;
};

inline constexpr GUID IID_VekIOzmCurveCurvilinearParameterization =
    VekMakeInterfaceId("VekIOzmCurveCurvilinearParameterization");
