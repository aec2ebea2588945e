#include "pelmora/intersection/VekIntersectionCrvSur.h"

VekIntersectionCrvSur::VekIntersectionCrvSur(VekGeoFactory* factory) : VekGeoOperator(factory) {}

const VekOzmVirtualMetaClass& VekIntersectionCrvSur::StaticMetaClass() {
  static const VekOzmVirtualMetaClass record("VekIntersectionCrvSur", &VekGeoOperator::StaticMetaClass());
  return record;
}

const VekOzmVirtualMetaClass& VekIntersectionCrvSur::GetMetaClass() const { return StaticMetaClass(); }
