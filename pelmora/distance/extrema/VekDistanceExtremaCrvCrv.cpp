#include "pelmora/distance/VekDistanceExtremaCrvCrv.h"

VekDistanceExtremaCrvCrv::VekDistanceExtremaCrvCrv(VekGeoFactory* factory) : VekGeoOperator(factory) {}

const VekOzmVirtualMetaClass& VekDistanceExtremaCrvCrv::StaticMetaClass() {
  static const VekOzmVirtualMetaClass record("VekDistanceExtremaCrvCrv", &VekGeoOperator::StaticMetaClass());
  return record;
}

const VekOzmVirtualMetaClass& VekDistanceExtremaCrvCrv::GetMetaClass() const { return StaticMetaClass(); }
