#include "pelmora/comparison/VekConfusionPtOnSurPtOnSur.h"

VekConfusionPtOnSurPtOnSur::VekConfusionPtOnSurPtOnSur(VekGeoFactory* factory) : VekOzmOperator(factory) {}

const VekOzmVirtualMetaClass& VekConfusionPtOnSurPtOnSur::StaticMetaClass() {
  static const VekOzmVirtualMetaClass record("VekConfusionPtOnSurPtOnSur", &VekOzmOperator::StaticMetaClass());
  return record;
}

const VekOzmVirtualMetaClass& VekConfusionPtOnSurPtOnSur::GetMetaClass() const { return StaticMetaClass(); }
