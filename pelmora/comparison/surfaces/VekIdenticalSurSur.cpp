/*
 * Gives identical-surface operators a base and a filter that answers 1 for surfaces of different
 * kinds.
 */
#include "pelmora/comparison/VekIdenticalSurSur.h"

#include "VekFactoryTools.h"
#include "VekSurface.h"

VekIdenticalSurSur::VekIdenticalSurSur(VekGeoFactory* factory) : VekGeoOperator(factory) {}

VEK_CLASS_RECORD(VekIdenticalSurSur, VekGeoOperator)

uchar VekIdenticalSurSur::FilterSurfacesToTestTested(const VekSurface* first, const VekSurface* second) {
  // A missing surface answers 0, just as equal kinds do.
  if (VekReportMissing(first, second)) return 0;
  return !first->GetBasicSurface()->IsSameKind(second);
}
