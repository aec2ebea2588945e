#pragma once

#include "VekDistanceType.h"
#include "VekIPGMGeoOperator.h"

class VekCartesianPoint;
class VekPCurve;
class VekPointOnSurface;
class VekSurLimits;
class VekSurface;

// The protected interface of VekDistanceSurSur, whose header describes each operation.
class PELMORA_EXPORT VekIPGMDistanceSurSur : public VekIPGMGeoOperator {
 public:
  virtual void BeginningPoint() = 0;
  virtual bool NextPoint() = 0;
  virtual VekPointOnSurface* GetPointOnSurface(const VekSurface* surface) = 0;
  virtual VekCartesianPoint* GetCartesianPoint(const VekSurface* surface) = 0;
  virtual double GetDistance() = 0;
  virtual double GetCurveDistance() = 0;
  virtual int GetSolutionDimension() = 0;
  virtual void SetDistanceType(VekDistanceType type) = 0;
  virtual void SetLimits(const VekSurface* surface, const VekSurLimits& limits) = 0;
  virtual void SetSurfaces(const VekSurface* first, const VekSurface* second) = 0;
  virtual void BeginningCurve() = 0;
  virtual bool NextCurve() = 0;
  virtual VekPCurve* GetPCurve(const VekSurface* surface) = 0;
  virtual double GetAbsoluteMinDistance() = 0;
  virtual void SetMaxDistance(double distance) = 0;
  virtual void SetReservedOption(bool on) = 0;
};

inline constexpr GUID IID_VekIPGMDistanceSurSur = VekMakeInterfaceId("VekIPGMDistanceSurSur");
