#pragma once

#include "VekIPGMGeoOperator.h"

// The protected interface of VekOrientationLoop, whose header describes each operation.
class PELMORA_EXPORT VekIPGMOrientationLoop : public VekIPGMGeoOperator {
 public:
  virtual int GetOrientation() const = 0;
  virtual double GetArea() const = 0;
};

inline constexpr GUID IID_VekIPGMOrientationLoop = VekMakeInterfaceId("VekIPGMOrientationLoop");
