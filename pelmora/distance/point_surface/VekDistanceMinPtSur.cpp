#include "pelmora/distance/VekDistanceMinPtSur.h"

#include "VekOzmVirtualMetaClass.h"

VekDistanceMinPtSur::VekDistanceMinPtSur(VekGeoFactory* factory) : VekGeoOperator(factory) {}

const VekOzmVirtualMetaClass& VekDistanceMinPtSur::StaticMetaClass() {
  static const VekOzmVirtualMetaClass record("VekDistanceMinPtSur", &VekGeoOperator::StaticMetaClass());
  return record;
}

const VekOzmVirtualMetaClass& VekDistanceMinPtSur::GetMetaClass() const { return StaticMetaClass(); }
