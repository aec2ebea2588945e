#pragma once

#include "VekIPGMOperator.h"

class VekGeoOpTimer;

// The protected interface of a geometric operator.
class PELMORA_EXPORT VekIPGMGeoOperator : public VekIPGMOperator {
 public:
  virtual VekGeoOpTimer* GetTimer() = 0;
};

inline constexpr GUID IID_VekIPGMGeoOperator = VekMakeInterfaceId("VekIPGMGeoOperator");
