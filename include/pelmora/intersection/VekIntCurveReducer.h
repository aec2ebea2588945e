#pragma once

#include "VekRawColl.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekIntCurve;
class VekMathInterval;

// Reduces an intersection curve to the parts that are needed, given as intervals. Whole arcs between marched points are
// kept, and each group of neighbouring arcs becomes a new curve with new p-curves. Nothing is created when all arcs are
// needed, or none. Created by VekCreateIntCurveReducer (pelmora/factories/IntersectionFactories.h).
class PELMORA_EXPORT VekIntCurveReducer : public VekGeoOperator {
 public:
  explicit VekIntCurveReducer(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual void SetIntCurve(const VekIntCurve* curve) = 0;
  virtual void SetIntervals(int n, const VekMathInterval* intervals) = 0;  // parameters of the curve; copied
  virtual int GetNumberOfIntCurves() = 0;
  virtual void GetIntCurves(VekListPtr<VekIntCurve>& curves) = 0;  // appends them in order; they belong to the factory
  virtual VekIntCurve* GetIntCurve(
      int interval) = 0;  // the new curve that contains an interval, counted from 0; null when there is none
};
