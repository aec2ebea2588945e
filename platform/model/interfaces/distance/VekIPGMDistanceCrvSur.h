#pragma once

#include "VekCrvParam.h"
#include "VekDistanceType.h"
#include "VekIPGMGeoOperator.h"
#include "VekMathDiagnostic.h"
#include "VekSurParam.h"

class VekCartesianPoint;
class VekCrvLimits;
class VekCurve;
class VekGeometry;
class VekPointOnCurve;
class VekPointOnSurface;
class VekSurLimits;

// The protected interface of VekDistanceCrvSur, whose header describes each operation.
class PELMORA_EXPORT VekIPGMDistanceCrvSur : public VekIPGMGeoOperator {
 public:
  virtual void BeginningPoint() = 0;
  virtual bool NextPoint() = 0;
  virtual VekPointOnCurve* GetPointOnCurve() = 0;
  virtual VekPointOnSurface* GetPointOnSurface() = 0;
  virtual VekCartesianPoint* GetCartesianPoint(const VekGeometry* side) = 0;
  virtual double GetDistance() = 0;
  virtual VekMathDiagnostic GetDiagnostic() = 0;
  virtual void SetDistanceType(VekDistanceType type) = 0;
  virtual void SetLimits(const VekCrvLimits& limits) = 0;
  virtual void SetLimits(const VekSurLimits& limits) = 0;
  virtual void SetCurve(const VekCurve* curve) = 0;
  virtual void SetInits(const double* w, const double* u, const double* v, int n) = 0;
  virtual double GetMinDistance() = 0;
  virtual void SetMaxDistance(double distance) = 0;
  virtual void SetAuxiliaryFlag(bool on) = 0;
  virtual VekCrvParam GetCrvParam() = 0;
  virtual VekSurParam GetSurParam() = 0;
};

inline constexpr GUID IID_VekIPGMDistanceCrvSur = VekMakeInterfaceId("VekIPGMDistanceCrvSur");
