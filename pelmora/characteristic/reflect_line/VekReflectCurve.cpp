#include "pelmora/characteristic/VekReflectCurve.h"

#include "VekOzmVirtualMetaClass.h"

const VekOzmVirtualMetaClass& VekReflectCurve::StaticMetaClass() {
  static const VekOzmVirtualMetaClass record("VekReflectCurve", &VekGeoOperator::StaticMetaClass());
  return record;
}

const VekOzmVirtualMetaClass& VekReflectCurve::GetMetaClass() const { return StaticMetaClass(); }
