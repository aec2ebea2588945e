#include "pelmora/characteristic/VekExtractTangentAlongDir.h"

VekExtractTangentAlongDir::VekExtractTangentAlongDir(VekGeoFactory* factory) : VekOzmOperator(factory) {}

const VekOzmVirtualMetaClass& VekExtractTangentAlongDir::StaticMetaClass() {
  static const VekOzmVirtualMetaClass record("VekExtractTangentAlongDir", &VekOzmOperator::StaticMetaClass());
  return record;
}

const VekOzmVirtualMetaClass& VekExtractTangentAlongDir::GetMetaClass() const { return StaticMetaClass(); }
