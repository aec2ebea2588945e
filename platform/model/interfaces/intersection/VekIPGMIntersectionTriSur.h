#pragma once

#include "VekBasicTypes.h"
#include "VekIPGMGeoOperator.h"

class VekCartesianPoint;
class VekPointOnSurface;
class VekSurLimits;
class VekSurParam;
class VekSurface;

// The protected interface of VekIntersectionTriSur, whose header describes each operation.
class PELMORA_EXPORT VekIPGMIntersectionTriSur : public VekIPGMGeoOperator {
 public:
  virtual int GetNumberOfPoints() = 0;
  virtual void BeginningPoint() = 0;
  virtual uchar NextPoint() = 0;
  virtual void GetSurParams(VekSurParam& onFirst, VekSurParam& onSecond, VekSurParam& onThird) = 0;  // GetParams there
  virtual VekPointOnSurface* GetPointOnSurface(VekSurface* surface) = 0;
  virtual VekCartesianPoint* GetCartesianPoint() = 0;
  virtual void SetLimits(const VekSurLimits* first, const VekSurLimits* second, const VekSurLimits* third) = 0;
};

inline constexpr GUID IID_VekIPGMIntersectionTriSur = VekMakeInterfaceId("VekIPGMIntersectionTriSur");
