/*
 * Roots the surface distance operators in the operator hierarchy; their one metaclass record is
 * built at its first request.
 */
#include "pelmora/distance/VekDistanceSurSur.h"

VekDistanceSurSur::VekDistanceSurSur(VekGeoFactory* factory) : VekGeoOperator(factory) {}

const VekOzmVirtualMetaClass& VekDistanceSurSur::StaticMetaClass() {
  static const VekOzmVirtualMetaClass record("VekDistanceSurSur", &VekGeoOperator::StaticMetaClass());
  return record;
}

const VekOzmVirtualMetaClass& VekDistanceSurSur::GetMetaClass() const { return StaticMetaClass(); }
