#pragma once

#include "VekCrvParam.h"
#include "VekOzmOperator.h"
#include "VekPointPositionOnCurve.h"

class VekCrvLimits;
class VekPointOnCurve;
class VekPointOnEdgeCurve;
class VekSurParam;

// Finds where a limited curve on a surface passes through a place of that
// surface, within a tolerance. Distances are measured in the parameter
// plane, or in space on request. The period of a closed surface is
// ignored.
//
// Each passage gives one solution: the nearest place before the curve leaves the tolerance again. When the place lies
// at the ends of a closed curve, both ends are solutions. The nearest solution comes first. Created by
// VekCreateInclusion (pelmora/factories/DistanceFactories.h).
class PELMORA_EXPORT VekInclusionPtPCrv : public VekOzmOperator {
 public:
  explicit VekInclusionPtPCrv(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual void SetTolerance(double tolerance) = 0;
  virtual void SetSurParam(const VekSurParam& place) = 0;  // deletes the solutions
  virtual int GetNumberOfPoints() = 0;
  virtual void BeginningPoint() = 0;
  virtual unsigned char NextPoint() = 0;  // 0 when none is left
  // These read the current solution, and report a null pointer when there is none. Points are created in the factory.
  virtual VekPointOnEdgeCurve* GetPointOnEdgeCurve() = 0;  // null without an edge curve
  virtual VekPointOnCurve* GetPointOnCurve() = 0;
  virtual void GetParam(VekCrvParam& param) = 0;
  virtual double GetDistance() = 0;
  virtual VekPointPositionOnCurve GetPointPosition() = 0;
  virtual int GetSide() = 0;  // the side of the place: 1 left of the curve or on it, -1 right
  virtual void SetLimits(const VekCrvLimits& limits) = 0;
  virtual double GetTolerance() = 0;  // as it was given
  virtual void SetTolerance3D(unsigned char on = 1) = 0;
};
