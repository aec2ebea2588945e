#pragma once

#include "VekCrvParam.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekCartesianPoint;
class VekCrvLimits;
class VekMathPoint;
class VekPointOnCurve;

// Where a point projects onto a limited curve: every extremum of the distance, the farthest ones too, or, with a
// direction, the places where the line through the point meets the curve. Corners and ends of the curve do not count,
// even if nothing is nearer: VekDistanceMinPtCrv finds these.
//
// Points come in no useful order: compare distances to find the nearest. Stretches of the curve that are solutions as a
// whole (an arc seen from its axis) are curves. Reading without a current solution raises VekGeoOpeInputError
// (InvalidGetUse).
class PELMORA_EXPORT VekProjectionPtCrv : public VekGeoOperator {
 public:
  explicit VekProjectionPtCrv(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual double GetDistance() const = 0;
  virtual int GetNumberOfPoints() const = 0;
  virtual void BeginningPoint() = 0;
  virtual bool NextPoint() = 0;
  virtual VekCartesianPoint* GetCartesianPoint() = 0;  // a new point of the factory
  virtual VekPointOnCurve* GetPointOnCurve() = 0;      // a new point of the factory
  virtual VekCrvParam& GetParam(VekCrvParam& param) const = 0;
  VekCrvParam GetParam() const {
    VekCrvParam param;
    GetParam(param);
    return param;
  }
  virtual int GetNumberOfCurves() const = 0;
  virtual void BeginningCurve() = 0;
  virtual bool NextCurve() = 0;
  virtual VekCrvLimits& GetCurveBoundary(VekCrvLimits& limits) const = 0;

  virtual void SetLimits(const VekCrvLimits& limits) = 0;
  virtual void SetPoint(const VekMathPoint& point) = 0;  // forgets the solutions; run again
  virtual void SetTolerance(double tolerance) = 0;       // the factory's resolution by default
};
