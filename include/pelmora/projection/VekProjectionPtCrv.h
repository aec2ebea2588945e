#pragma once

#include "VekCrvParam.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekCartesianPoint;
class VekCrvLimits;
class VekMathPoint;
class VekPointOnCurve;

// Projects a point on a limited curve. Without a direction, the results are all extrema of the distance, the farthest
// ones, too; with a direction, the places where the line through the point meets the curve. Corners and ends of the
// curve are results only where they are such extrema, not because they are nearest: use VekDistanceMinPtCrv for these.
//
// Points are not sorted: compare distances to find the nearest. A stretch of the curve on which every point is a
// solution, such as an arc seen from its axis, is reported as a curve. Getters called without a current solution raise
// VekGeoOpeInputError (InvalidGetUse). Created by VekCreateProjection (pelmora/factories/ProjectionFactories.h).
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
  virtual void SetPoint(const VekMathPoint& point) = 0;  // deletes the solutions; run again
  virtual void SetTolerance(double tolerance) = 0;       // the factory's resolution by default
};
