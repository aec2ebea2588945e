#pragma once

#include "VekBasicTypes.h"
#include "VekCrvParam.h"
#include "VekIOzmGeoOperator.h"
#include "VekSurParam.h"

class VekCartesianPoint;
class VekCrvLimits;
class VekCurve;
class VekEdgeCurve;
class VekPCurve;
class VekPointOnCurve;
class VekPointOnSurface;
class VekSurLimits;
class VekSurface;

// The public interface of VekIntersectionCrvSur, whose header describes each operation.
class PELMORA_EXPORT VekIOzmIntersectionCrvSur : public VekIOzmGeoOperator {
 public:
  virtual int GetNumberOfPoints() const = 0;
  virtual void BeginningPoint() = 0;
  virtual VekBoolean NextPoint() = 0;
  virtual VekCartesianPoint* GetCartesianPoint() const = 0;
  virtual VekPointOnCurve* GetPointOnCurve() const = 0;
  virtual VekCrvParam GetCurveParam() const = 0;
  virtual VekPointOnSurface* GetPointOnSurface() const = 0;
  virtual VekSurParam GetSurfaceParam() const = 0;
  virtual int GetPointSign() const = 0;
  virtual int GetNumberOfCurves() const = 0;
  virtual void BeginningCurve() = 0;
  virtual VekBoolean NextCurve() = 0;
  virtual VekPCurve* GetPCurve() = 0;
  virtual VekEdgeCurve* GetEdgeCurve() = 0;
  virtual void GetCurveBoundaries(VekCrvParam& start, VekCrvParam& end) const = 0;
  virtual void SetSurfaceLimits(const VekSurLimits& limits) = 0;
  virtual void SetCurveLimits(const VekCrvLimits& limits) = 0;
  virtual void SetCurve(VekCurve* curve) = 0;
  virtual void SetSurface(VekSurface* surface) = 0;
};

inline constexpr GUID IID_VekIOzmIntersectionCrvSur = VekMakeInterfaceId("VekIOzmIntersectionCrvSur");
