#pragma once

#include "VekCrvLimits.h"
#include "VekCrvParam.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekCurve;
class VekPointOnCurve;

// Finds the least distance between two limited curves, and one pair of places where it is reached. Created by
// VekCreateDistanceMin (pelmora/factories/DistanceFactories.h).
class PELMORA_EXPORT VekDistanceMinCrvCrv : public VekGeoOperator {
 public:
  explicit VekDistanceMinCrvCrv(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual void SetLimits(const VekCrvLimits& first, const VekCrvLimits& second) = 0;
  virtual double GetDistance() const = 0;                                     // not a number before a run
  virtual VekPointOnCurve* GetPointOnCurve(const VekCurve* curve) const = 0;  // a new one; null for another curve
  // Gives the parameter on `curve`; any curve except the first one stands for the second.
  virtual void GetCurveParam(const VekCurve* curve, VekCrvParam& param) const = 0;
  virtual void SetMaxDistance(double distance) = 0;  // ignores farther pairs; negative: no effect
  virtual VekBoolean MinDistanceFound() const = 0;   // whether the curves are nearer than the largest distance
};
