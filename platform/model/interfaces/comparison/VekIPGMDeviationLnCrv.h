#pragma once

#include "VekIPGMGeoOperator.h"

class VekCrvLimits;
class VekCrvParam;

// The protected interface of VekDeviationLnCrv, whose header describes each operation.
class PELMORA_EXPORT VekIPGMDeviationLnCrv : public VekIPGMGeoOperator {
 public:
  virtual void SetLimits(const VekCrvLimits& limits) = 0;
  virtual double GetDistance() const = 0;
  virtual void GetParam(VekCrvParam& param) const = 0;
};

inline constexpr GUID IID_VekIPGMDeviationLnCrv = VekMakeInterfaceId("VekIPGMDeviationLnCrv");
