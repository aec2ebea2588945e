#include "pelmora/intersection/VekIntersectionAutoSur.h"

VekIntersectionAutoSur::VekIntersectionAutoSur(VekGeoFactory* factory) : VekGeoOperator(factory) {}

const VekOzmVirtualMetaClass& VekIntersectionAutoSur::StaticMetaClass() {
  static const VekOzmVirtualMetaClass record("VekIntersectionAutoSur", &VekGeoOperator::StaticMetaClass());
  return record;
}
const VekOzmVirtualMetaClass& VekIntersectionAutoSur::GetMetaClass() const { return StaticMetaClass(); }
