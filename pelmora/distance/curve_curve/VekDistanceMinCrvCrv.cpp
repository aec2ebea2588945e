#include "pelmora/distance/VekDistanceMinCrvCrv.h"

VekDistanceMinCrvCrv::VekDistanceMinCrvCrv(VekGeoFactory* factory) : VekGeoOperator(factory) {}

const VekOzmVirtualMetaClass& VekDistanceMinCrvCrv::StaticMetaClass() {
  static const VekOzmVirtualMetaClass record("VekDistanceMinCrvCrv", &VekGeoOperator::StaticMetaClass());
  return record;
}

const VekOzmVirtualMetaClass& VekDistanceMinCrvCrv::GetMetaClass() const { return StaticMetaClass(); }
