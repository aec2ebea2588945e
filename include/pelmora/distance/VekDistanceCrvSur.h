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

// Where a limited curve and a limited surface are nearest to each other: the one nearest pair of places, or every pair
// that is nearer than its neighbours.
//
// Reading without a current solution raises InvalidGetUse.
class PELMORA_EXPORT VekDistanceCrvSur : public VekGeoOperator {
 public:
  explicit VekDistanceCrvSur(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual void BeginningPoint() = 0;
  virtual bool NextPoint() = 0;
  virtual VekPointOnCurve* GetPointOnCurve() = 0;  // these three return new points of the factory
  virtual VekPointOnSurface* GetPointOnSurface() = 0;
  // `side`: a curve for the place on the curve, anything else for the one on the surface.
  virtual VekCartesianPoint* GetCartesianPoint(const VekGeometry* side) = 0;
  virtual double GetDistance() = 0;
  virtual VekMathDiagnostic GetDiagnostic() = 0;  // of the last descent
  virtual void SetDistanceType(VekDistanceType type) = 0;
  virtual void SetLimits(const VekCrvLimits& limits) = 0;
  virtual void SetLimits(const VekSurLimits& limits) = 0;
  virtual void SetCurve(const VekCurve* curve) = 0;  // with its current limits
  // The next run descends from these `n` places instead of searching for starts. The arrays are copied.
  virtual void SetInits(const double* w, const double* u, const double* v, int n) = 0;
  virtual double GetMinDistance() = 0;               // the smallest found; larger than any model when there is none
  virtual void SetMaxDistance(double distance) = 0;  // only nearer places count
  virtual void SetAuxiliaryFlag(bool on) = 0;        // kept in records, without effect
  virtual VekCrvParam GetCrvParam() = 0;
  virtual VekSurParam GetSurParam() = 0;
  void GetCrvParam(VekCrvParam& out) { out = GetCrvParam(); }
  void GetSurParam(VekSurParam& out) { out = GetSurParam(); }
};
