#pragma once

#include "VekSurParam.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekMathBox;
class VekMathPoint;
class VekPoint;
class VekPointOnSurface;
class VekSurLimits;

// Finds the places where a point lies on a surface, within a tolerance; none, if it does not. Created by
// VekCreateInclusion (pelmora/factories/DistanceFactories.h).
class PELMORA_EXPORT VekInclusionPtSur : public VekGeoOperator {
 public:
  explicit VekInclusionPtSur(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual int GetNumberOfPoints() = 0;
  virtual void BeginningPoint() = 0;  // also sorts the places if keys were set
  virtual bool NextPoint() = 0;
  virtual VekPointOnSurface* GetPointOnSurface() = 0;  // a new point of the factory
  virtual VekSurParam GetSurParam() = 0;
  virtual double GetDistance() = 0;
  virtual int GetSignature() = 0;
  virtual void SetPoint(const VekMathPoint& point) = 0;
  virtual void SetPoint(const VekPoint* point) = 0;
  virtual void SetLimits(const VekSurLimits& limits) = 0;
  virtual double GetReservedValue() = 0;                // always 0
  virtual void SetBorderSolutionMode(bool counts) = 0;  // whether a place may lie on the border of the limits
  virtual void SetFastMode(bool isFast) = 0;
  virtual void SetSurfaceBox(const VekMathBox& box) = 0;
  virtual void SetPoint(const VekMathPoint& point, const VekSurParam& start) = 0;
  virtual void SetPoint(const VekPoint* point, const VekSurParam& start) = 0;
  void GetSurParam(VekSurParam& out) { out = GetSurParam(); }
};
