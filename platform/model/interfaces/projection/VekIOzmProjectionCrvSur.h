#pragma once

#include "VekIOzmGeoOperator.h"

class VekCartesianPoint;
class VekCrvLimits;
class VekCrvParam;
class VekCurve;
class VekPCurve;
class VekPointOnSurface;
class VekSurLimits;
class VekSurParam;
class VekSurface;

// The public interface of VekProjectionCrvSur, whose header describes each operation.
class PELMORA_EXPORT VekIOzmProjectionCrvSur : public VekIOzmGeoOperator {
 public:
  virtual double GetDistance() = 0;
  virtual int GetNumberOfPoints() const = 0;
  virtual void BeginningPoint() = 0;
  virtual bool NextPoint() = 0;
  virtual VekPointOnSurface* GetPointOnSurface() = 0;
  virtual VekCartesianPoint* GetCartesianPoint() = 0;
  virtual int GetNumberOfCurves() const = 0;
  virtual void BeginningCurve() = 0;
  virtual bool NextCurve() = 0;
  virtual VekPCurve* GetCurve() = 0;
  virtual VekPCurve* GetPCurve() = 0;
  virtual void GetLimitsOnCurve(VekCrvParam& start, VekCrvParam& end) = 0;
  virtual void GetLimitsOnCurve(VekCrvLimits& limits) = 0;
  virtual void GetLimitsOnProjection(VekCrvParam& start, VekCrvParam& end) = 0;
  virtual void GetLimitsOnProjection(VekCrvLimits& limits) = 0;
  virtual void GetLimitsOnSurface(VekSurParam& start, VekSurParam& end) = 0;
  virtual void GetMappingParam(const VekCrvParam& onCurve, VekCrvParam& onProjection) = 0;
  virtual bool IsComplete() = 0;
  virtual bool IsPartial() = 0;
  virtual bool IsCompletelyOnSurface() = 0;
  virtual bool IsPartiallyOnSurface() = 0;
  virtual void SetClosestProjection() = 0;
  virtual void SetMaxDistance(double length) = 0;
  virtual void SetLayDownDistance(double length) = 0;
  virtual void SetCuspCut(bool on) = 0;
  virtual void UnsetClosestProjection() = 0;
  virtual void SetNoClosedProjection() = 0;
  virtual void SetSurface(VekSurface* surface) = 0;
  virtual void SetLimits(const VekCrvLimits& limits) = 0;
  virtual void SetLimits(const VekSurLimits& limits) = 0;
  virtual void SetCurve(VekCurve* curve) = 0;
};

inline constexpr GUID IID_VekIOzmProjectionCrvSur = VekMakeInterfaceId("VekIOzmProjectionCrvSur");
