#include "pelmora/projection/VekProjectionCrvSur.h"

#include "VekOzmVirtualMetaClass.h"

VekProjectionCrvSur::VekProjectionCrvSur(VekGeoFactory* factory) : VekGeoOperator(factory) {}

const VekOzmVirtualMetaClass& VekProjectionCrvSur::StaticMetaClass() {
  static const VekOzmVirtualMetaClass record("VekProjectionCrvSur", &VekGeoOperator::StaticMetaClass());
  return record;
}

const VekOzmVirtualMetaClass& VekProjectionCrvSur::GetMetaClass() const { return StaticMetaClass(); }
