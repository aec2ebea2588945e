#include "pelmora/distance/VekInclusionPtCrv.h"

VekInclusionPtCrv::VekInclusionPtCrv(VekGeoFactory* factory) : VekOzmOperator(factory) {}

const VekOzmVirtualMetaClass& VekInclusionPtCrv::StaticMetaClass() {
  static const VekOzmVirtualMetaClass record("VekInclusionPtCrv", &VekOzmOperator::StaticMetaClass());
  return record;
}

const VekOzmVirtualMetaClass& VekInclusionPtCrv::GetMetaClass() const { return StaticMetaClass(); }
