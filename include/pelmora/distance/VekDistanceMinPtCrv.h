#pragma once

#include "VekCrvParam.h"
#include "VekOzmOperator.h"

class VekCrvLimits;
class VekMathPoint;
class VekPointOnCurve;

// The point of a curve nearest to a given point, between two limits of the curve.
//
// Run returns 0 when the nearest point lies within the maximum distance, 1 when it lies beyond it, and 1 after every
// run from a start parameter.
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
  virtual void SetMaxDistance(double distance) = 0;      // stays set for later runs
  // The next runs return the foot that Newton's method reaches from the start parameter, or an end.
  virtual void SetPointWithInit(const VekMathPoint& point, const VekCrvParam& start) = 0;
  // Whether the search accepted a point. After a run from a start parameter that ended at an end of the limits it may
  // be false: use GetDistance then.
  virtual bool IsSolution() = 0;
  void GetParam(VekCrvParam& out) { out = GetParam(); }
};
