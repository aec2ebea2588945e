#pragma once

#include "VekSurParam.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekMathPoint;
class VekPoint;
class VekPointOnSurface;
class VekSurLimits;

// Finds the place on a surface that is nearest to a point.
class PELMORA_EXPORT VekDistanceMinPtSur : public VekGeoOperator {
 public:
  explicit VekDistanceMinPtSur(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual VekSurParam GetSurParam() = 0;
  virtual VekPointOnSurface* GetPointOnSurface() = 0;  // a new point of the factory
  virtual double GetDistance() = 0;                    // -1 when nothing was found
  virtual int GetDiagnostic() = 0;
  virtual void SetLimits(const VekSurLimits& limits) = 0;
  virtual void SetPoint(const VekMathPoint& point) = 0;
  virtual void SetPoint(const VekPoint* point) = 0;
  virtual void SetPoint(const VekMathPoint& point, const VekSurParam& start) = 0;
  virtual void SetPoint(const VekPoint* point, const VekSurParam& start) = 0;
  virtual void SetBorderSolutionMode(bool counts) = 0;  // whether the result may lie on the border of the limits
  virtual void SetSolutionMode(int mode) = 0;           // 0 the nearest place only (default), 2 all local minima
  virtual void SetMaxDistanceBound(double distance) = 0;
  virtual double GetMinDistance() = 0;
  virtual void BeginningPoint() = 0;
  virtual bool NextPoint() = 0;
  virtual bool IsAnInteriorSolution() = 0;
  virtual void SetFastMode(bool isFast) = 0;
  void GetSurParam(VekSurParam& out) { out = GetSurParam(); }
};
