#include "pelmora/construction/VekTangentLinePCrvPCrv.h"

#include "VekOzmVirtualMetaClass.h"

VekTangentLinePCrvPCrv::VekTangentLinePCrvPCrv(VekGeoFactory* factory) : VekGeoOperator(factory) {}

const VekOzmVirtualMetaClass& VekTangentLinePCrvPCrv::StaticMetaClass() {
  static const VekOzmVirtualMetaClass record("VekTangentLinePCrvPCrv", &VekGeoOperator::StaticMetaClass());
  return record;
}

const VekOzmVirtualMetaClass& VekTangentLinePCrvPCrv::GetMetaClass() const { return StaticMetaClass(); }
