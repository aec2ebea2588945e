#include "pelmora/mass/VekDynMassProperties1D.h"

VekDynMassProperties1D::VekDynMassProperties1D(VekGeoFactory* factory) : VekOzmOperator(factory) {}

const VekOzmVirtualMetaClass& VekDynMassProperties1D::StaticMetaClass() {
  static const VekOzmVirtualMetaClass record("VekDynMassProperties1D", &VekOzmOperator::StaticMetaClass());
  return record;
}

const VekOzmVirtualMetaClass& VekDynMassProperties1D::GetMetaClass() const { return StaticMetaClass(); }
