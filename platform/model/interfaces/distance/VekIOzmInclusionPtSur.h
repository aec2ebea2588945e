#pragma once

#include "VekIOzmGeoOperator.h"
#include "VekSurParam.h"

class VekMathPoint;
class VekPoint;
class VekPointOnSurface;
class VekSurLimits;

// The public interface of VekInclusionPtSur, whose header describes each operation.
class PELMORA_EXPORT VekIOzmInclusionPtSur : public VekIOzmGeoOperator {
 public:
  virtual int GetNumberOfPoints() = 0;
  virtual void BeginningPoint() = 0;
  virtual bool NextPoint() = 0;
  virtual VekPointOnSurface* GetPointOnSurface() = 0;
  virtual VekSurParam GetSurParam() = 0;
  virtual double GetDistance() = 0;
  virtual int GetSignature() = 0;
  virtual void SetPoint(const VekMathPoint& point) = 0;
  virtual void SetPoint(const VekPoint* point) = 0;
  virtual void SetLimits(const VekSurLimits& limits) = 0;
};

inline constexpr GUID IID_VekIOzmInclusionPtSur = VekMakeInterfaceId("VekIOzmInclusionPtSur");
