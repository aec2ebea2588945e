#include "pelmora/comparison/VekConfusionSurSur.h"

VekConfusionSurSur::VekConfusionSurSur(VekGeoFactory* factory) : VekGeoOperator(factory) {}

const VekOzmVirtualMetaClass& VekConfusionSurSur::StaticMetaClass() {
  static const VekOzmVirtualMetaClass record("VekConfusionSurSur", &VekGeoOperator::StaticMetaClass());
  return record;
}
const VekOzmVirtualMetaClass& VekConfusionSurSur::GetMetaClass() const { return StaticMetaClass(); }
