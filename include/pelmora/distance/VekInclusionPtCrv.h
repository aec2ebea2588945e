#pragma once

#include "VekCrvParam.h"
#include "VekOzmOperator.h"
#include "VekPointPositionOnCurve.h"

class VekCrvLimits;
class VekMathPoint;
class VekPointOnCurve;
class VekPointOnEdgeCurve;

// Finds where a limited curve passes through a point, within a tolerance. Each passage gives one solution; when the
// point lies at the ends of a closed curve, both ends are solutions. The last place found comes first. Created by
// VekCreateInclusion (pelmora/factories/DistanceFactories.h).
class PELMORA_EXPORT VekInclusionPtCrv : public VekOzmOperator {
 public:
  explicit VekInclusionPtCrv(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual int GetNumberOfPoints() = 0;
  virtual void BeginningPoint() = 0;
  virtual bool NextPoint() = 0;  // false when none is left
  // These read the current solution. Points are created in the factory.
  virtual VekPointOnEdgeCurve* GetPointOnEdgeCurve() = 0;
  virtual VekPointOnCurve* GetPointOnCurve() = 0;
  virtual VekCrvParam GetParam() = 0;
  virtual double GetDistance() = 0;
  virtual void SetLimits(const VekCrvLimits& limits) = 0;
  virtual void SetPoint(const VekMathPoint& point) = 0;  // deletes the solutions
  virtual VekPointPositionOnCurve GetPositionOnCurve() = 0;
  virtual double GetTolerance() = 0;  // as it was given
  virtual void SetTolerance(double tolerance) = 0;
  void GetParam(VekCrvParam& out) { out = GetParam(); }
};
