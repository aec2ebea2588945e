#pragma once

#include "VekBasicTypes.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekCartesianPoint;
class VekPointOnSurface;
class VekSurface;
class VekSurLimits;
class VekSurParam;

// Finds the isolated points that three limited surfaces have in common.
//
// After a run, the cursor stands before the first point. Getters called without a current point raise InvalidGetUse.
// Geometry is created by each call and belongs to the factory; null without a factory. Created by
// VekCreateIntersectionTriSur (pelmora/factories/IntersectionFactories.h).
class PELMORA_EXPORT VekIntersectionTriSur : public VekGeoOperator {
 public:
  explicit VekIntersectionTriSur(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual int GetNumberOfPoints() = 0;
  virtual void BeginningPoint() = 0;
  virtual uchar NextPoint() = 0;
  virtual void GetParams(VekSurParam& onFirst, VekSurParam& onSecond, VekSurParam& onThird) = 0;
  virtual VekPointOnSurface* GetPointOnSurface(VekSurface* surface) = 0;  // any other surface stands for the first one
  virtual VekCartesianPoint* GetCartesianPoint() = 0;                     // on the first surface
  // Sets the limits; by default, the current ones of the surfaces are used. Null keeps the former ones.
  virtual void SetLimits(const VekSurLimits* first, const VekSurLimits* second, const VekSurLimits* third) = 0;
};
