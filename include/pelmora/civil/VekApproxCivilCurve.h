#pragma once

#include "pelmora/framework/VekGeoOperator.h"

class VekCurve;
class VekMathPoint2D;

// Turns an element of an alignment into a curve on a plane, over the parameters of the element: exact for parabolas, a
// NURBS within the resolution of the model otherwise.
class PELMORA_EXPORT VekApproxCivilCurve : public VekGeoOperator {
 public:
  using VekGeoOperator::VekGeoOperator;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // Returns S_OK, also when the element is a point; 1 for missing or contradicting inputs; else E_FAIL.
  virtual long GetRunStatus() const = 0;
  virtual long IsAPoint(bool& isPoint) const = 0;          // whether the element is shorter than the resolution; or 1
  virtual long GetPoint(VekMathPoint2D& point) const = 0;  // the start of the element
  virtual long GetCurve(VekCurve*& curve) = 0;             // 1, and null, without one; else the caller's
};
