#pragma once

#include "pelmora/framework/VekGeoOperator.h"

class VekCartesianPoint;
class VekCrvLimits;
class VekCrvParam;
class VekCurve;
class VekMapX;
class VekMathBox;
class VekPCurve;
class VekPointOnSurface;
class VekSurface;
class VekSurLimits;
class VekSurParam;

// The projection of a limited curve on a limited surface: along the surface's normal, or along a direction.
//
// Every branch is a curve of its own. It covers a stretch of the input curve, which runs over it without turning back,
// and ends where the projection leaves the surface, at silhouettes (along a direction) and at centres of curvature
// (along the normal). Where a stretch of the curve projects onto one point, the result is that point.
//
// Both cursors stand before the first result after a run. Reading without a current result raises VekGeoOpeInputError
// (InvalidGetUse). Getters that suit both kinds of result read the current curve when there is one.
class PELMORA_EXPORT VekProjectionCrvSur : public VekGeoOperator {
 public:
  explicit VekProjectionCrvSur(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // The largest distance between the input curve and the current result.
  virtual double GetDistance() = 0;
  double GetMaxDistance() { return GetDistance(); }

  virtual int GetNumberOfPoints() const = 0;
  virtual void BeginningPoint() = 0;
  virtual bool NextPoint() = 0;
  virtual VekPointOnSurface* GetPointOnSurface() = 0;  // a new point of the factory
  virtual VekCartesianPoint* GetCartesianPoint() = 0;  // a new point of the factory

  virtual int GetNumberOfCurves() const = 0;
  virtual void BeginningCurve() = 0;
  virtual bool NextCurve() = 0;
  virtual VekPCurve* GetPCurve() = 0;  // belongs to the factory from now on; the caller removes it
  VekPCurve* GetCurve() { return GetPCurve(); }
  virtual void GetLimitsOnCurve(VekCrvParam& start, VekCrvParam& end) = 0;
  virtual void GetLimitsOnCurve(VekCrvLimits& limits) = 0;
  virtual void GetLimitsOnProjection(VekCrvParam& start, VekCrvParam& end) = 0;  // as the input curve runs
  virtual void GetLimitsOnProjection(VekCrvLimits& limits) = 0;
  virtual void GetLimitsOnSurface(VekSurParam& start, VekSurParam& end) = 0;
  // From the input curve to its projection. The parameter must lie within the current result's limits on the curve.
  virtual void GetMappingParam(const VekCrvParam& onCurve, VekCrvParam& onProjection) = 0;
  virtual VekMapX* GetMapX() = 0;  // the same as a mapping, which the caller deletes
  // Results that meet have an index in common.
  virtual void GetStartingPointsIndex(int& begin, int& end) = 0;

  virtual bool IsComplete() = 0;  // the current result covers the whole input curve
  virtual bool IsPartial() = 0;
  virtual bool IsCompletelyOnSurface() = 0;
  virtual bool IsPartiallyOnSurface() = 0;

  // --- Options
  virtual void SetClosestProjection() = 0;         // of each point of the curve the nearest projection only
  virtual void SetMaxDistance(double length) = 0;  // drops results that are farther everywhere
  virtual void SetLayDownDistance(double length) = 0;
  virtual void SetCuspCut(bool on) = 0;  // ends results where the projection turns back in a cusp
  virtual void UnsetClosestProjection() = 0;
  virtual void SetNoClosedProjection() = 0;  // halves closed results

  // --- Inputs: they forget the results
  virtual void SetSurface(VekSurface* surface) = 0;
  virtual void SetLimits(const VekCrvLimits& limits) = 0;
  virtual void SetLimits(const VekSurLimits& limits) = 0;
  virtual void SetCurve(VekCurve* curve) = 0;
  virtual void SetStartPoint(const VekSurParam& onSurface, const VekCrvParam& onCurve) = 0;
  virtual void RemoveStartPoint() = 0;
  virtual void SetBoxes(const VekMathBox& surface, const VekMathBox& curve) = 0;  // saves computing them
};

// The same with numbered points.
class PELMORA_EXPORT VekProjectionCrvSurR16 : public VekProjectionCrvSur {
 public:
  explicit VekProjectionCrvSurR16(VekGeoFactory* factory) : VekProjectionCrvSur(factory) {}
  virtual void GetPointsIndex(int& begin, int& end) = 0;
  virtual void SetPointIndexing(bool on) = 0;
};
