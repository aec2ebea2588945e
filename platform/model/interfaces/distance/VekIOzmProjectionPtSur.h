#pragma once

#include "VekIOzmGeoOperator.h"
#include "VekSurParam.h"

class VekCartesianPoint;
class VekMathPoint;
class VekPointOnSurface;
class VekSurLimits;

// The public interface of VekProjectionPtSur, whose header describes each operation.
class PELMORA_EXPORT VekIOzmProjectionPtSur : public VekIOzmGeoOperator {
 public:
  virtual double GetDistance() = 0;
  virtual int GetNumberOfPoints() = 0;
  virtual void BeginningPoint() = 0;
  virtual bool NextPoint() = 0;
  virtual VekCartesianPoint* GetPoint() = 0;
  virtual VekPointOnSurface* GetPointOnSurface() = 0;
  virtual VekSurParam GetSurParam() = 0;
  virtual void SetLimits(const VekSurLimits* limits) = 0;
  virtual void SetPoint(const VekMathPoint& point) = 0;
};

inline constexpr GUID IID_VekIOzmProjectionPtSur = VekMakeInterfaceId("VekIOzmProjectionPtSur");
