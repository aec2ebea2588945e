#include "pelmora/distance/VekDistanceMinPtCrv.h"

VekDistanceMinPtCrv::VekDistanceMinPtCrv(VekGeoFactory* factory) : VekOzmOperator(factory) {}

const VekOzmVirtualMetaClass& VekDistanceMinPtCrv::StaticMetaClass() {
  static const VekOzmVirtualMetaClass record("VekDistanceMinPtCrv", &VekOzmOperator::StaticMetaClass());
  return record;
}

const VekOzmVirtualMetaClass& VekDistanceMinPtCrv::GetMetaClass() const { return StaticMetaClass(); }
