#pragma once

#include "VekSurParam.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekMathPoint;
class VekPoint;
class VekPointOnSurface;
class VekSurLimits;

// Finds the place on a surface that is nearest to a point.
//
// With `flag` 0 of VekCreateDistanceMin, or SetBorderSolutionMode(false), a place at which the surface ends counts only
// when the point lies perpendicularly above it. Besides most places on borders, this leaves out the tip of a surface of
// revolution or a free-form surface, but not that of a VekCone. Creases, and edges along which a surface closes, count.
// When the nearest place is left out, the result is the next local minimum on surfaces of revolution and tabulated
// cylinders, the far side of a sphere by the newer rules, and nothing on other surfaces: GetDistance returns -1.
// SetSolutionMode(2) then finds the other minima of free-form surfaces. Created by VekCreateDistanceMin or
// VekCreateDistanceMinLim (pelmora/factories/DistanceFactories.h).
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
