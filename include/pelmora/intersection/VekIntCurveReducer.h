#pragma once

#include "VekRawColl.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekIntCurve;
class VekMathInterval;

// Cuts an intersection curve down to the stretches that are needed: whole arcs between marched points. Each row of
// neighbouring arcs that intervals meet becomes a curve of its own, on new p-curves. Nothing is made when every arc is
// needed, or none.
class PELMORA_EXPORT VekIntCurveReducer : public VekGeoOperator {
 public:
  explicit VekIntCurveReducer(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual void SetIntCurve(const VekIntCurve* curve) = 0;
  virtual void SetIntervals(int n, const VekMathInterval* intervals) = 0;  // parameters of the curve; copied
  virtual int GetNumberOfIntCurves() = 0;
  virtual void GetIntCurves(VekListPtr<VekIntCurve>& curves) = 0;  // appends them, in order; they are the factory's
  virtual VekIntCurve* GetIntCurve(
      int interval) = 0;  // the new curve that holds an interval, from 0; null when none does
};
