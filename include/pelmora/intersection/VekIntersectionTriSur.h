#pragma once

#include "VekBasicTypes.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekCartesianPoint;
class VekPointOnSurface;
class VekSurface;
class VekSurLimits;
class VekSurParam;

// The isolated points that three limited surfaces have in common, each once.
//
// After Run the cursor stands before the first point. Reading without a current point raises InvalidGetUse. Each call
// returns new geometry, which belongs to the factory; without factory there is none.
class PELMORA_EXPORT VekIntersectionTriSur : public VekGeoOperator {
 public:
  explicit VekIntersectionTriSur(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual int GetNumberOfPoints() = 0;
  virtual void BeginningPoint() = 0;
  virtual uchar NextPoint() = 0;
  virtual void GetParams(VekSurParam& onFirst, VekSurParam& onSecond, VekSurParam& onThird) = 0;
  virtual VekPointOnSurface* GetPointOnSurface(VekSurface* surface) = 0;  // any other surface counts as the first
  virtual VekCartesianPoint* GetCartesianPoint() = 0;                     // on the first surface
  // By default the current limits of the surfaces. Null leaves a surface as it is.
  virtual void SetLimits(const VekSurLimits* first, const VekSurLimits* second, const VekSurLimits* third) = 0;
};
