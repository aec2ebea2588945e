#pragma once

#include "VekIPGMGeoOperator.h"

class VekCurve;
class VekEdgeCurveTransientExtrapolManager;

// The protected interface of VekExtrapolCurve, whose header describes each operation.
class PELMORA_EXPORT VekIPGMExtrapolCurve : public VekIPGMGeoOperator {
 public:
  virtual VekCurve* GetResult() = 0;
  virtual void AllowLargeGapInEC(VekEdgeCurveTransientExtrapolManager* manager) = 0;
};

inline constexpr GUID IID_VekIPGMExtrapolCurve = VekMakeInterfaceId("VekIPGMExtrapolCurve");
