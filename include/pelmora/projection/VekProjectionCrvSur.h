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

// Projects a limited curve on a limited surface, along the normal of the surface or along a direction.
//
// A projection can have several branches, and each is a curve of its own. A branch ends where the projection leaves the
// surface, at the seam of a closed surface, where first derivatives of the curve or the surface jump, at silhouettes
// (along a direction), and at centres of curvature (along the normal). A stretch of the curve that projects onto a
// single point gives that point, and so does a place where the projection only touches a border, within the resolution;
// the end of an open curve gives none. A closed surface is hit on its near and on its far side; SetClosestProjection
// keeps the near one.
//
// After a run, both cursors stand before the first result. Getters called without a current result raise
// VekGeoOpeInputError (InvalidGetUse). Those for curves and points read the current curve, else the point. Created by
// VekCreateProjection (pelmora/factories/ProjectionFactories.h).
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
  virtual VekPCurve* GetPCurve() = 0;  // stays in the factory until the caller removes it
  VekPCurve* GetCurve() { return GetPCurve(); }
  virtual void GetLimitsOnCurve(VekCrvParam& start, VekCrvParam& end) = 0;
  virtual void GetLimitsOnCurve(VekCrvLimits& limits) = 0;
  virtual void GetLimitsOnProjection(VekCrvParam& start, VekCrvParam& end) = 0;  // in the direction of the input curve
  virtual void GetLimitsOnProjection(VekCrvLimits& limits) = 0;
  virtual void GetLimitsOnSurface(VekSurParam& start, VekSurParam& end) = 0;
  // Carries a parameter of the input curve, inside the limits of the current result, to the projection.
  virtual void GetMappingParam(const VekCrvParam& onCurve, VekCrvParam& onProjection) = 0;
  virtual VekMapX* GetMapX() = 0;  // the same as a mapping, which the caller deletes
  // Gives a number for each end of the current result; results that meet in a point have the same number there.
  virtual void GetStartingPointsIndex(int& begin, int& end) = 0;

  virtual bool IsComplete() = 0;  // whether the current result covers the whole input curve
  virtual bool IsPartial() = 0;
  virtual bool IsCompletelyOnSurface() = 0;
  virtual bool IsPartiallyOnSurface() = 0;

  // --- Options
  virtual void SetClosestProjection() = 0;         // keeps only the nearest projection of each point of the curve
  virtual void SetMaxDistance(double length) = 0;  // drops results that are farther away everywhere
  virtual void SetLayDownDistance(double length) = 0;
  virtual void SetCuspCut(bool on) = 0;  // ends results where the projection stands still, as in a cusp
  virtual void UnsetClosestProjection() = 0;
  virtual void SetNoClosedProjection() = 0;  // cuts closed results into halves

  // --- Inputs. Setting one deletes the results.
  virtual void SetSurface(VekSurface* surface) = 0;
  virtual void SetLimits(const VekCrvLimits& limits) = 0;
  virtual void SetLimits(const VekSurLimits& limits) = 0;
  virtual void SetCurve(VekCurve* curve) = 0;
  virtual void SetStartPoint(const VekSurParam& onSurface, const VekCrvParam& onCurve) = 0;
  virtual void RemoveStartPoint() = 0;
  virtual void SetBoxes(const VekMathBox& surface, const VekMathBox& curve) = 0;  // saves the time to compute them
};

// The same with numbered points.
class PELMORA_EXPORT VekProjectionCrvSurR16 : public VekProjectionCrvSur {
 public:
  explicit VekProjectionCrvSurR16(VekGeoFactory* factory) : VekProjectionCrvSur(factory) {}
  virtual void GetPointsIndex(int& begin, int& end) = 0;
  virtual void SetPointIndexing(bool on) = 0;
};
