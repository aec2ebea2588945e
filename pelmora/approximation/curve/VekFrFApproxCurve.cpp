#include "pelmora/approximation/VekFrFApproxCurve.h"

VekFrFApproxCurve::VekFrFApproxCurve(VekGeoFactory* factory) : VekOzmOperator(factory) {}

const VekOzmVirtualMetaClass& VekFrFApproxCurve::StaticMetaClass() {
  static const VekOzmVirtualMetaClass record("VekFrFApproxCurve", &VekOzmOperator::StaticMetaClass());
  return record;
}

const VekOzmVirtualMetaClass& VekFrFApproxCurve::GetMetaClass() const { return StaticMetaClass(); }
