#include "pelmora/distance/VekDistanceCrvSur.h"

VekDistanceCrvSur::VekDistanceCrvSur(VekGeoFactory* factory) : VekGeoOperator(factory) {}

const VekOzmVirtualMetaClass& VekDistanceCrvSur::StaticMetaClass() {
  static const VekOzmVirtualMetaClass record("VekDistanceCrvSur", &VekGeoOperator::StaticMetaClass());
  return record;
}

const VekOzmVirtualMetaClass& VekDistanceCrvSur::GetMetaClass() const { return StaticMetaClass(); }
