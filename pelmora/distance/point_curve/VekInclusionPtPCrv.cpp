#include "pelmora/distance/VekInclusionPtPCrv.h"

VekInclusionPtPCrv::VekInclusionPtPCrv(VekGeoFactory* factory) : VekOzmOperator(factory) {}

const VekOzmVirtualMetaClass& VekInclusionPtPCrv::StaticMetaClass() {
  static const VekOzmVirtualMetaClass record("VekInclusionPtPCrv", &VekOzmOperator::StaticMetaClass());
  return record;
}

const VekOzmVirtualMetaClass& VekInclusionPtPCrv::GetMetaClass() const { return StaticMetaClass(); }
