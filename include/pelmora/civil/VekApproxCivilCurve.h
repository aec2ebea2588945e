#pragma once

#include "pelmora/framework/VekGeoOperator.h"

class VekCurve;
class VekMathPoint2D;

// Turns an element of an alignment into a curve on a plane, over the parameters of the element: exact for parabolas, a
// NURBS within the resolution of the model otherwise. Created by VekCreateApproxCivilCurve
// (pelmora/factories/CivilFactories.h).
class PELMORA_EXPORT VekApproxCivilCurve : public VekGeoOperator {
 public:
  using VekGeoOperator::VekGeoOperator;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // S_OK after success, also for an element that is a point; 1 for missing or contradicting inputs; else E_FAIL.
  virtual long GetRunStatus() const = 0;
  virtual long IsAPoint(bool& isPoint) const = 0;          // true for an element shorter than the resolution
  virtual long GetPoint(VekMathPoint2D& point) const = 0;  // the start of the element
  virtual long GetCurve(VekCurve*& curve) = 0;             // the caller removes it; 1, and null, when there is none
};
