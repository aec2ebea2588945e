#include "pelmora/comparison/VekConfusionCrvCrv.h"

VekConfusionCrvCrv::VekConfusionCrvCrv(VekGeoFactory* factory) : VekGeoOperator(factory) {}

const VekOzmVirtualMetaClass& VekConfusionCrvCrv::StaticMetaClass() {
  static const VekOzmVirtualMetaClass record("VekConfusionCrvCrv", &VekGeoOperator::StaticMetaClass());
  return record;
}

const VekOzmVirtualMetaClass& VekConfusionCrvCrv::GetMetaClass() const { return StaticMetaClass(); }
