#pragma once

#include "VekIPGMGeoOperator.h"

class VekGeometry;

// The protected interface of VekDesextrapolator, whose header describes each operation.
class PELMORA_EXPORT VekIPGMDesextrapolator : public VekIPGMGeoOperator {
 public:
  virtual VekGeometry* GetResult() = 0;
  virtual void AdjustLimits() = 0;
};

inline constexpr GUID IID_VekIPGMDesextrapolator = VekMakeInterfaceId("VekIPGMDesextrapolator");
