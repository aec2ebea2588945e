#pragma once

#include "VekSurParam.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekCartesianPoint;
class VekMathPoint;
class VekPointOnSurface;
class VekSurLimits;

// Projects a point on a surface: finds the feet of all perpendiculars, or all places along a direction. Created by
// VekCreateProjection (pelmora/factories/DistanceFactories.h).
class PELMORA_EXPORT VekProjectionPtSur : public VekGeoOperator {
 public:
  explicit VekProjectionPtSur(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual double GetDistance() = 0;
  virtual int GetNumberOfPoints() = 0;
  virtual void BeginningPoint() = 0;
  virtual bool NextPoint() = 0;
  virtual VekCartesianPoint* GetPoint() = 0;           // a new point of the factory
  virtual VekPointOnSurface* GetPointOnSurface() = 0;  // a new point of the factory
  virtual VekSurParam GetSurParam() = 0;
  virtual int GetNumberOfCurves() = 0;  // curves of which every point is a result, as for a point on an axis
  virtual void BeginningCurve() = 0;
  virtual int GetNumberOfSurfaces() = 0;  // surfaces of which every point is a result, as for the centre of a sphere
  virtual void BeginningSurface() = 0;
  virtual bool NextSurface() = 0;
  virtual VekSurLimits GetSurfaceLimits() = 0;
  virtual void SetLimits(const VekSurLimits* limits) = 0;  // null removes the limits
  virtual void SetInteriorSolMode(bool isOn) = 0;          // only feet inside the limits
  virtual void SetPoint(const VekMathPoint& point) = 0;    // with a null configuration, set limits and mode again
  void GetSurParam(VekSurParam& out) { out = GetSurParam(); }
};
