#pragma once

#include "VekIPGMGeoOperator.h"
#include "VekSurParam.h"

class VekMathBox;
class VekMathPoint;
class VekPoint;
class VekPointOnSurface;
class VekSurLimits;

// The protected interface of VekInclusionPtSur, whose header describes each operation.
class PELMORA_EXPORT VekIPGMInclusionPtSur : public VekIPGMGeoOperator {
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
  virtual double GetReservedValue() = 0;
  virtual void SetBorderSolutionMode(bool counts) = 0;
  virtual void SetFastMode(bool isFast) = 0;
  virtual void SetSurfaceBox(const VekMathBox& box) = 0;
  virtual void SetPoint(const VekMathPoint& point, const VekSurParam& start) = 0;
  virtual void SetPoint(const VekPoint* point, const VekSurParam& start) = 0;
};

inline constexpr GUID IID_VekIPGMInclusionPtSur = VekMakeInterfaceId("VekIPGMInclusionPtSur");
