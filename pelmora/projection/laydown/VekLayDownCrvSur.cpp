#include "pelmora/projection/VekLayDownCrvSur.h"

#include "VekOzmVirtualMetaClass.h"

VekLayDownCrvSur::VekLayDownCrvSur(VekGeoFactory* factory) : VekGeoOperator(factory) {}

const VekOzmVirtualMetaClass& VekLayDownCrvSur::StaticMetaClass() {
  static const VekOzmVirtualMetaClass record("VekLayDownCrvSur", &VekGeoOperator::StaticMetaClass());
  return record;
}

const VekOzmVirtualMetaClass& VekLayDownCrvSur::GetMetaClass() const { return StaticMetaClass(); }
