#include "pelmora/construction/VekTangentLinePtPCrv.h"

#include "VekOzmVirtualMetaClass.h"

VekTangentLinePtPCrv::VekTangentLinePtPCrv(VekGeoFactory* factory) : VekOzmOperator(factory) {}

const VekOzmVirtualMetaClass& VekTangentLinePtPCrv::StaticMetaClass() {
  static const VekOzmVirtualMetaClass record("VekTangentLinePtPCrv", &VekOzmOperator::StaticMetaClass());
  return record;
}

const VekOzmVirtualMetaClass& VekTangentLinePtPCrv::GetMetaClass() const { return StaticMetaClass(); }
