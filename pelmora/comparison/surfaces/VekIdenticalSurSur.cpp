#include "pelmora/comparison/VekIdenticalSurSur.h"

#include "VekFactoryTools.h"
#include "VekSurface.h"

VekIdenticalSurSur::VekIdenticalSurSur(VekGeoFactory* factory) : VekGeoOperator(factory) {}

const VekOzmVirtualMetaClass& VekIdenticalSurSur::StaticMetaClass() {
  static const VekOzmVirtualMetaClass record("VekIdenticalSurSur", &VekGeoOperator::StaticMetaClass());
  return record;
}
const VekOzmVirtualMetaClass& VekIdenticalSurSur::GetMetaClass() const { return StaticMetaClass(); }

uchar VekIdenticalSurSur::FilterSurfacesToTestTested(const VekSurface* first, const VekSurface* second) {
  if (VekReportMissing(first, second)) return 0;
  return !first->GetBasicSurface()->IsSameKind(second);
}
