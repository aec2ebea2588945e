#pragma once

#include "VekCrvParam.h"
#include "VekOzmOperator.h"
#include "VekPointPositionOnCurve.h"

class VekCrvLimits;
class VekMathPoint;
class VekPointOnCurve;
class VekPointOnEdgeCurve;

// Where a curve passes through a point, within a tolerance and between two limits of the curve. One passage is one
// solution; where a closed curve closes, both ends are solutions. The place found last comes first.
class PELMORA_EXPORT VekInclusionPtCrv : public VekOzmOperator {
 public:
  explicit VekInclusionPtCrv(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual int GetNumberOfPoints() = 0;
  virtual void BeginningPoint() = 0;
  virtual bool NextPoint() = 0;  // false when none is left
  // Of the current solution. The points are new ones of the factory.
  virtual VekPointOnEdgeCurve* GetPointOnEdgeCurve() = 0;
  virtual VekPointOnCurve* GetPointOnCurve() = 0;
  virtual VekCrvParam GetParam() = 0;
  virtual double GetDistance() = 0;
  virtual void SetLimits(const VekCrvLimits& limits) = 0;
  virtual void SetPoint(const VekMathPoint& point) = 0;  // forgets the solutions
  virtual VekPointPositionOnCurve GetPositionOnCurve() = 0;
  virtual double GetTolerance() = 0;  // as it was given
  virtual void SetTolerance(double tolerance) = 0;
  void GetParam(VekCrvParam& out) { out = GetParam(); }
};
