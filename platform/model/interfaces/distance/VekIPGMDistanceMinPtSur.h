#pragma once

#include "VekIPGMGeoOperator.h"
#include "VekSurParam.h"

class VekMathPoint;
class VekPoint;
class VekPointOnSurface;
class VekSurLimits;

// The protected interface of VekDistanceMinPtSur, whose header describes each operation.
class PELMORA_EXPORT VekIPGMDistanceMinPtSur : public VekIPGMGeoOperator {
 public:
  virtual VekSurParam GetSurParam() = 0;
  virtual VekPointOnSurface* GetPointOnSurface() = 0;
  virtual double GetDistance() = 0;
  virtual int GetDiagnostic() = 0;
  virtual void SetLimits(const VekSurLimits& limits) = 0;
  virtual void SetPoint(const VekMathPoint& point) = 0;
  virtual void SetPoint(const VekPoint* point) = 0;
  virtual void SetPoint(const VekMathPoint& point, const VekSurParam& start) = 0;
  virtual void SetPoint(const VekPoint* point, const VekSurParam& start) = 0;
  virtual void SetBorderSolutionMode(bool counts) = 0;
  virtual void SetSolutionMode(int mode) = 0;
  virtual void SetMaxDistanceBound(double distance) = 0;
  virtual double GetMinDistance() = 0;
  virtual void BeginningPoint() = 0;
  virtual bool NextPoint() = 0;
  virtual bool IsAnInteriorSolution() = 0;
  virtual void SetFastMode(bool isFast) = 0;
};

inline constexpr GUID IID_VekIPGMDistanceMinPtSur = VekMakeInterfaceId("VekIPGMDistanceMinPtSur");
