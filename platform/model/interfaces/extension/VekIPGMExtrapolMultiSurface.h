#pragma once

#include "VekBasicTypes.h"
#include "VekIPGMGeoOperator.h"

// The protected interface of VekExtrapolMultiSurface, whose header says what each operation does.
class PELMORA_EXPORT VekIPGMExtrapolMultiSurface : public VekIPGMGeoOperator {
 public:
  virtual uchar MultiSurfaceIsExtrapolated() = 0;  // IsExtrapolated there
};

inline constexpr GUID IID_VekIPGMExtrapolMultiSurface = VekMakeInterfaceId("VekIPGMExtrapolMultiSurface");
