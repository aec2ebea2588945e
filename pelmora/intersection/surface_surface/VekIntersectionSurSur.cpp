/*
 * Gives intersections of two surfaces a common base that adds a metaclass record and attribute
 * methods without effect.
 */
#include "pelmora/intersection/VekIntersectionSurSur.h"

VekIntersectionSurSur::VekIntersectionSurSur(VekGeoFactory* factory) : VekGeoOperator(factory) {}
VekIntersectionSurSur::~VekIntersectionSurSur() = default;

const VekOzmVirtualMetaClass& VekIntersectionSurSur::StaticMetaClass() {
  // Built at the first call, after the parent's record, so the initialization order between files
  // doesn't matter.
  static const VekOzmVirtualMetaClass record("VekIntersectionSurSur", &VekGeoOperator::StaticMetaClass());
  return record;
}
const VekOzmVirtualMetaClass& VekIntersectionSurSur::GetMetaClass() const { return StaticMetaClass(); }

void VekIntersectionSurSur::SetAttribute(VekSurface*, VekOzmAttribute*) {}
VekOzmAttribute* VekIntersectionSurSur::GetAttribute(VekSurface*) { return nullptr; }
void VekIntersectionSurSur::SetOptimizedAttribute() {}
