#pragma once

#include "VekIPGMGeoOperator.h"

class VekCrvLimits;

// The protected interface of VekAutoIntersectionPCrv, whose header describes each operation.
class PELMORA_EXPORT VekIPGMAutoIntersectionPCrv : public VekIPGMGeoOperator {
 public:
  virtual void SetMaximumNumSolutions(int most) = 0;
  virtual int GetNumberOfCuttingLimits() const = 0;
  virtual void BeginningCutout() = 0;
  virtual int NextCuttingLimits() = 0;
  virtual void GetCuttingLimits(VekCrvLimits& limits) const = 0;
  virtual int GetNumberOfSelfIntersection() const = 0;
  virtual void BeginningSelfIntersection() = 0;
  virtual int NextSelfIntersection() = 0;
  virtual void GetSelfIntersection(double params[2]) const = 0;
};

inline constexpr GUID IID_VekIPGMAutoIntersectionPCrv = VekMakeInterfaceId("VekIPGMAutoIntersectionPCrv");
