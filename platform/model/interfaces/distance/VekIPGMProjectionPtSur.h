#pragma once

#include "VekIPGMGeoOperator.h"
#include "VekSurLimits.h"
#include "VekSurParam.h"

class VekCartesianPoint;
class VekMathPoint;
class VekPointOnSurface;

// The protected interface of VekProjectionPtSur, whose header describes each operation.
class PELMORA_EXPORT VekIPGMProjectionPtSur : public VekIPGMGeoOperator {
 public:
  virtual double GetDistance() = 0;
  virtual int GetNumberOfPoints() = 0;
  virtual void BeginningPoint() = 0;
  virtual bool NextPoint() = 0;
  virtual VekCartesianPoint* GetPoint() = 0;
  virtual VekPointOnSurface* GetPointOnSurface() = 0;
  virtual VekSurParam GetSurParam() = 0;
  virtual int GetNumberOfCurves() = 0;
  virtual void BeginningCurve() = 0;
  virtual int GetNumberOfSurfaces() = 0;
  virtual void BeginningSurface() = 0;
  virtual bool NextSurface() = 0;
  virtual VekSurLimits GetSurfaceLimits() = 0;
  virtual void SetLimits(const VekSurLimits* limits) = 0;
  virtual void SetInteriorSolMode(bool isOn) = 0;
  virtual void SetPoint(const VekMathPoint& point) = 0;
};

inline constexpr GUID IID_VekIPGMProjectionPtSur = VekMakeInterfaceId("VekIPGMProjectionPtSur");
