#include "pelmora/comparison/VekConfusionPtOnCrvPtOnCrv.h"

VekConfusionPtOnCrvPtOnCrv::VekConfusionPtOnCrvPtOnCrv(VekGeoFactory* factory) : VekOzmOperator(factory) {}

const VekOzmVirtualMetaClass& VekConfusionPtOnCrvPtOnCrv::StaticMetaClass() {
  static const VekOzmVirtualMetaClass record("VekConfusionPtOnCrvPtOnCrv", &VekOzmOperator::StaticMetaClass());
  return record;
}

const VekOzmVirtualMetaClass& VekConfusionPtOnCrvPtOnCrv::GetMetaClass() const { return StaticMetaClass(); }
