#include "pelmora/projection/VekListOfProjectionCrvSur.h"

VekListOfProjectionCrvSur::VekListOfProjectionCrvSur(VekGeoFactory* factory) : VekOzmOperator(factory) {}

const VekOzmVirtualMetaClass& VekListOfProjectionCrvSur::StaticMetaClass() {
  static const VekOzmVirtualMetaClass record("VekListOfProjectionCrvSur", &VekOzmOperator::StaticMetaClass());
  return record;
}

const VekOzmVirtualMetaClass& VekListOfProjectionCrvSur::GetMetaClass() const { return StaticMetaClass(); }
