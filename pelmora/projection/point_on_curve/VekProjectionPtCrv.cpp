#include "pelmora/projection/VekProjectionPtCrv.h"

#include "VekOzmVirtualMetaClass.h"

VekProjectionPtCrv::VekProjectionPtCrv(VekGeoFactory* factory) : VekGeoOperator(factory) {}

const VekOzmVirtualMetaClass& VekProjectionPtCrv::StaticMetaClass() {
  static const VekOzmVirtualMetaClass record("VekProjectionPtCrv", &VekGeoOperator::StaticMetaClass());
  return record;
}

const VekOzmVirtualMetaClass& VekProjectionPtCrv::GetMetaClass() const { return StaticMetaClass(); }
