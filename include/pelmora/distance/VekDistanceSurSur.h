#pragma once

#include "VekDistanceType.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekCartesianPoint;
class VekPCurve;
class VekPointOnSurface;
class VekSurLimits;
class VekSurface;

// Where two limited surfaces are nearest to each other, or farthest apart: one best pair of places, or all local ones.
//
// A plane has a distance only from surfaces that have a point straight above or below its limits. Where surfaces meet,
// one place stands for all; where a plane cuts a surface, the intersection curves are returned, too. The greatest
// distances from a plane are heights over it, whatever its limits.
//
// Reading without a current solution raises InvalidGetUse.
class PELMORA_EXPORT VekDistanceSurSur : public VekGeoOperator {
 public:
  explicit VekDistanceSurSur(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual void BeginningPoint() = 0;
  virtual bool NextPoint() = 0;
  // These two return new points of the factory, or null for a surface that is no operand.
  virtual VekPointOnSurface* GetPointOnSurface(const VekSurface* surface) = 0;
  virtual VekCartesianPoint* GetCartesianPoint(const VekSurface* surface) = 0;
  virtual double GetDistance() = 0;
  virtual double GetCurveDistance() = 0;
  virtual int GetSolutionDimension() = 0;  // 0 for the one place nearest to a plane that is not parallel, else 2
  virtual void SetDistanceType(VekDistanceType type) = 0;
  virtual void SetLimits(const VekSurface* surface, const VekSurLimits& limits) = 0;
  virtual void SetSurfaces(const VekSurface* first,
                           const VekSurface* second) = 0;  // with their current limits; null: unchanged
  virtual void BeginningCurve() = 0;
  virtual bool NextCurve() = 0;
  virtual VekPCurve* GetPCurve(const VekSurface* surface) = 0;  // the caller's from then on
  virtual double GetAbsoluteMinDistance() = 0;  // the smallest found; out of any model when there is none
  // Against a plane, only nearer places count. Between a surface and its own offset, nothing beyond is searched.
  virtual void SetMaxDistance(double distance) = 0;
  virtual void SetReservedOption(bool on) = 0;  // kept in records, without effect
};
