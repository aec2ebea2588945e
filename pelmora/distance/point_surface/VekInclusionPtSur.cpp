#include "pelmora/distance/VekInclusionPtSur.h"

#include "VekOzmVirtualMetaClass.h"

VekInclusionPtSur::VekInclusionPtSur(VekGeoFactory* factory) : VekGeoOperator(factory) {}

const VekOzmVirtualMetaClass& VekInclusionPtSur::StaticMetaClass() {
  static const VekOzmVirtualMetaClass record("VekInclusionPtSur", &VekGeoOperator::StaticMetaClass());
  return record;
}

const VekOzmVirtualMetaClass& VekInclusionPtSur::GetMetaClass() const { return StaticMetaClass(); }
