#pragma once

#include "VekBasicTypes.h"
#include "VekIPGMGeoOperator.h"

class VekCrvLimits;
class VekCrvParam;
class VekCurve;
class VekPointOnCurve;

// The protected interface of VekDistanceMinCrvCrv, whose header describes each operation.
class PELMORA_EXPORT VekIPGMDistanceMinCrvCrv : public VekIPGMGeoOperator {
 public:
  virtual void SetLimits(const VekCrvLimits& first, const VekCrvLimits& second) = 0;
  virtual double GetDistance() const = 0;
  virtual VekPointOnCurve* GetPointOnCurve(const VekCurve* curve) const = 0;
  virtual void GetCurveParam(const VekCurve* curve, VekCrvParam& param) const = 0;
  virtual void SetMaxDistance(double distance) = 0;
  virtual VekBoolean MinDistanceFound() const = 0;
};

inline constexpr GUID IID_VekIPGMDistanceMinCrvCrv = VekMakeInterfaceId("VekIPGMDistanceMinCrvCrv");
