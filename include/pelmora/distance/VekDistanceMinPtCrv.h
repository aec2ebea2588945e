#pragma once

#include "VekCrvParam.h"
#include "VekOzmOperator.h"

class VekCrvLimits;
class VekMathPoint;
class VekPointOnCurve;

// Finds the point of a limited curve that is nearest to a given point.
//
// Run returns 0 when the nearest point lies within the maximum distance, and 1 when it lies beyond. With a start
// parameter it always returns 1. Created by VekCreateDistanceMin (pelmora/factories/DistanceFactories.h).
class PELMORA_EXPORT VekDistanceMinPtCrv : public VekOzmOperator {
 public:
  explicit VekDistanceMinPtCrv(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual double GetDistance() = 0;  // not a number before a run
  virtual VekCrvParam GetParam() = 0;
  virtual VekPointOnCurve* GetPointOnCurve() = 0;  // a new point of the factory
  virtual double GetMultiFormParam() = 0;          // the global parameter, when a multi-form was given
  virtual void SetLimits(const VekCrvLimits& limits) = 0;
  virtual void SetPoint(const VekMathPoint& point) = 0;  // the next run searches the whole curve
  virtual void SetMaxDistance(double distance) = 0;      // applies to all later runs
  // The next runs return the place that Newton's method reaches from the start parameter, or an end of the limits.
  virtual void SetPointWithInit(const VekMathPoint& point, const VekCrvParam& start) = 0;
  // Returns whether the search has accepted a point. With a start parameter, it may be false although the result is an
  // end of the limits: use GetDistance in that case.
  virtual bool IsSolution() = 0;
  void GetParam(VekCrvParam& out) { out = GetParam(); }
};
