#pragma once

#include "VekCrvParam.h"
#include "VekOzmOperator.h"
#include "VekPointPositionOnCurve.h"

class VekCrvLimits;
class VekPointOnCurve;
class VekPointOnEdgeCurve;
class VekSurParam;

// Where a curve on a surface passes through a place of that surface, within a tolerance and between two limits of the
// curve. Distances are measured in the parameter plane, or in space on request; curves on closed surfaces are compared
// as they lie in the plane.
//
// Each passage gives one solution, its nearest place: the curve leaves the tolerance between two solutions. Where a
// closed curve closes, both ends are solutions. The nearest solution comes first. However large the tolerance, the
// nearest place of the curve is among them.
class PELMORA_EXPORT VekInclusionPtPCrv : public VekOzmOperator {
 public:
  explicit VekInclusionPtPCrv(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual void SetTolerance(double tolerance) = 0;
  virtual void SetSurParam(const VekSurParam& place) = 0;  // forgets the solutions
  virtual int GetNumberOfPoints() = 0;
  virtual void BeginningPoint() = 0;
  virtual unsigned char NextPoint() = 0;  // 0 when none is left
  // Of the current solution; without one a null fault. The points are new ones of the factory.
  virtual VekPointOnEdgeCurve* GetPointOnEdgeCurve() = 0;  // null without an edge curve
  virtual VekPointOnCurve* GetPointOnCurve() = 0;
  virtual void GetParam(VekCrvParam& param) = 0;
  virtual double GetDistance() = 0;
  virtual VekPointPositionOnCurve GetPointPosition() = 0;
  virtual int GetSide() = 0;  // of the place: 1 left of the curve's travel or on it, -1 right
  virtual void SetLimits(const VekCrvLimits& limits) = 0;
  virtual double GetTolerance() = 0;  // as it was given
  virtual void SetTolerance3D(unsigned char on = 1) = 0;
};
