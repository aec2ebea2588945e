#pragma once

#include "VekBasicTypes.h"
#include "VekIPGMGeoOperator.h"

// The protected interface of VekExtrapolMultiSurface, whose header describes each operation.
class PELMORA_EXPORT VekIPGMExtrapolMultiSurface : public VekIPGMGeoOperator {
 public:
  virtual uchar MultiSurfaceIsExtrapolated() = 0;  // IsExtrapolated there
};

inline constexpr GUID IID_VekIPGMExtrapolMultiSurface = VekMakeInterfaceId("VekIPGMExtrapolMultiSurface");
