#pragma once

#include "VekDistanceType.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekCartesianPoint;
class VekPCurve;
class VekPointOnSurface;
class VekSurLimits;
class VekSurface;

// Finds where two limited surfaces are nearest to each other, or farthest apart: the best pair of places, or all local
// extrema.
//
// The least distance from a plane considers only points above or below the inside of its limits; the greatest are
// heights above it anywhere. So two flat fronts side by side have none: make them as NURBS surfaces, whose borders
// count. When the surfaces meet, one common place is returned; for a plane also the intersection.
//
// Limits beyond the model mean that a surface is endless: it is farthest where the model ends.
//
// Between endless surfaces whose distance hardly changes, local extremes are countless: the run raises
// UnavalaibleImplementation.
//
// Getters called without a current solution raise InvalidGetUse. Created by VekCreateDistance
// (pelmora/factories/DistanceFactories.h).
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
  virtual int GetSolutionDimension() = 0;  // 0 when a single place is nearest to a plane, as it is not parallel, else 2
  virtual void SetDistanceType(VekDistanceType type) = 0;
  virtual void SetLimits(const VekSurface* surface, const VekSurLimits& limits) = 0;
  // With their current limits; null: unchanged. A plane that was named first when the operator was made for it and
  // another surface is the second one here.
  virtual void SetSurfaces(const VekSurface* first, const VekSurface* second) = 0;
  virtual void BeginningCurve() = 0;
  virtual bool NextCurve() = 0;
  virtual VekPCurve* GetPCurve(const VekSurface* surface) = 0;  // belongs to the caller from then on
  virtual double GetAbsoluteMinDistance() = 0;  // the smallest distance found; larger than any model when there is none
  // For a plane: ignores farther places. For a surface and its own offset: the search ends at this distance.
  virtual void SetMaxDistance(double distance) = 0;
  virtual void SetReservedOption(bool on) = 0;  // recorded, but has no effect
};
