#pragma once

#include "VekCrvParam.h"
#include "VekDistanceType.h"
#include "VekMathDiagnostic.h"
#include "VekSurParam.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekCartesianPoint;
class VekCrvLimits;
class VekCurve;
class VekGeometry;
class VekPointOnCurve;
class VekPointOnSurface;
class VekSurLimits;

// Finds where a limited curve and a limited surface are nearest to each other: the nearest pair of places, or all local
// minima of the distance. Of these, a plane has only those that stand perpendicularly on it, inside its limits. By the
// oldest rules, planes have no limits. Of several equally near pairs, the first one along the curve counts.
//
// Getters called without a current solution raise InvalidGetUse: call NextPoint first, also for a single result.
// Created by VekCreateDistance (pelmora/factories/DistanceFactories.h).
class PELMORA_EXPORT VekDistanceCrvSur : public VekGeoOperator {
 public:
  explicit VekDistanceCrvSur(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual void BeginningPoint() = 0;
  virtual bool NextPoint() = 0;
  virtual VekPointOnCurve* GetPointOnCurve() = 0;  // these three return new points of the factory
  virtual VekPointOnSurface* GetPointOnSurface() = 0;
  // `side`: any curve returns the place on the curve, any other geometry the place on the surface.
  virtual VekCartesianPoint* GetCartesianPoint(const VekGeometry* side) = 0;
  virtual double GetDistance() = 0;
  // Of the last minimisation. VekMathMaxIteration: there may be more local extremes than could be searched for.
  virtual VekMathDiagnostic GetDiagnostic() = 0;
  virtual void SetDistanceType(VekDistanceType type) = 0;
  virtual void SetLimits(const VekCrvLimits& limits) = 0;
  virtual void SetLimits(const VekSurLimits& limits) = 0;
  virtual void SetCurve(const VekCurve* curve) = 0;  // with its current limits
  // The next run minimises the distance from these `n` places on, without any search for starts. Copied. A run on a
  // plane ignores them, and they wait for the next one.
  virtual void SetInits(const double* w, const double* u, const double* v, int n) = 0;
  virtual double GetMinDistance() = 0;               // the smallest found; larger than any model when there is none
  virtual void SetMaxDistance(double distance) = 0;  // ignores places that are farther apart
  virtual void SetAuxiliaryFlag(bool on) = 0;        // recorded, but has no effect
  virtual VekCrvParam GetCrvParam() = 0;
  virtual VekSurParam GetSurParam() = 0;
  void GetCrvParam(VekCrvParam& out) { out = GetCrvParam(); }
  void GetSurParam(VekSurParam& out) { out = GetSurParam(); }
};
