#include "pelmora/intersection/VekIntersectionCrvCrv.h"

VekIntersectionCrvCrv::VekIntersectionCrvCrv(VekGeoFactory* factory) : VekOzmOperator(factory) {}

const VekOzmVirtualMetaClass& VekIntersectionCrvCrv::StaticMetaClass() {
  static const VekOzmVirtualMetaClass record("VekIntersectionCrvCrv", &VekOzmOperator::StaticMetaClass());
  return record;
}

const VekOzmVirtualMetaClass& VekIntersectionCrvCrv::GetMetaClass() const { return StaticMetaClass(); }
