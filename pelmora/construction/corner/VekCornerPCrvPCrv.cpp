#include "pelmora/construction/VekCornerPCrvPCrv.h"

VekCornerPCrvPCrv::VekCornerPCrvPCrv(VekGeoFactory* factory) : VekOzmOperator(factory) {}

const VekOzmVirtualMetaClass& VekCornerPCrvPCrv::StaticMetaClass() {
  static const VekOzmVirtualMetaClass record("VekCornerPCrvPCrv", &VekOzmOperator::StaticMetaClass());
  return record;
}

const VekOzmVirtualMetaClass& VekCornerPCrvPCrv::GetMetaClass() const { return StaticMetaClass(); }
