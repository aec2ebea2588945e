#include "pelmora/comparison/VekEdgeCurveComputation.h"

VekEdgeCurveComputation::VekEdgeCurveComputation(VekGeoFactory* factory) : VekOzmOperator(factory) {}

const VekOzmVirtualMetaClass& VekEdgeCurveComputation::StaticMetaClass() {
  static const VekOzmVirtualMetaClass record("VekEdgeCurveComputation", &VekOzmOperator::StaticMetaClass());
  return record;
}

const VekOzmVirtualMetaClass& VekEdgeCurveComputation::GetMetaClass() const { return StaticMetaClass(); }
