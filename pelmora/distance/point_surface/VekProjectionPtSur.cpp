#include "pelmora/distance/VekProjectionPtSur.h"

#include "VekOzmVirtualMetaClass.h"

VekProjectionPtSur::VekProjectionPtSur(VekGeoFactory* factory) : VekGeoOperator(factory) {}

const VekOzmVirtualMetaClass& VekProjectionPtSur::StaticMetaClass() {
  static const VekOzmVirtualMetaClass record("VekProjectionPtSur", &VekGeoOperator::StaticMetaClass());
  return record;
}

const VekOzmVirtualMetaClass& VekProjectionPtSur::GetMetaClass() const { return StaticMetaClass(); }
