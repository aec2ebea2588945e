#pragma once

#include "VekIOzmGeoOperator.h"

class VekCrvLimits;
class VekCrvParam;
class VekCurve;
class VekPointOnCurve;

// The public interface of VekDistanceMinCrvCrv, whose header describes each operation.
class PELMORA_EXPORT VekIOzmDistanceMinCrvCrv : public VekIOzmGeoOperator {
 public:
  virtual void SetLimits(const VekCrvLimits& first, const VekCrvLimits& second) = 0;
  virtual double GetDistance() const = 0;
  virtual VekPointOnCurve* GetPointOnCurve(const VekCurve* curve) const = 0;
  virtual void GetCurveParam(const VekCurve* curve, VekCrvParam& param) const = 0;
};

inline constexpr GUID IID_VekIOzmDistanceMinCrvCrv = VekMakeInterfaceId("VekIOzmDistanceMinCrvCrv");
