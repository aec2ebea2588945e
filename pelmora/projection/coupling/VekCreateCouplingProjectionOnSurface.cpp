/*
 * Creates the operator that couples two edge points by projection, either across a third edge or
 * on one surface. Both functions check their input before anything is allocated and return null if
 * a required part is missing. The result comes from a plain new, so the caller has to dispose of
 * it.
 */
#include "VekEdgeCurve.h"
#include "VekFactoryTools.h"
#include "VekPCurve.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/projection/VekCouplingProjectionOnSurface.h"

VekCouplingProjectionOnSurface* VekCreateCouplingProjectionOnSurface(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edge1,
    const VekPointOnEdgeCurve* point1, const VekEdgeCurve* edge2, const VekPointOnEdgeCurve* point2,
    const VekEdgeCurve* third, const VekPointOnEdgeCurve* onThird1, const VekPCurve* border1,
    const VekPointOnEdgeCurve* onThird2, const VekPCurve* border2, short mode, const VekMathDirection* direction) {
  // The third edge and its points are not required here. Where they are not given the operator
  // receives null, and Run then stops without a coupling.
  if (VekReportMissing(factory, edge1, point1, edge2, point2, border1, border2)) return nullptr;
  // The operator stores pointers to non-const objects, hence the casts.
  return new VekCouplingProjectionOnSurface(
      factory, configuration, const_cast<VekEdgeCurve*>(edge1), point1, const_cast<VekEdgeCurve*>(edge2), point2,
      const_cast<VekEdgeCurve*>(VekGivenOrNull(third)), const_cast<VekPointOnEdgeCurve*>(VekGivenOrNull(onThird1)),
      const_cast<VekPCurve*>(border1), const_cast<VekPointOnEdgeCurve*>(VekGivenOrNull(onThird2)),
      const_cast<VekPCurve*>(border2), mode, direction);
}

VekCouplingProjectionOnSurface* VekCreateCouplingProjectionOnSurface(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edge1,
    const VekPointOnEdgeCurve* point1, const VekEdgeCurve* edge2, const VekPointOnEdgeCurve* point2,
    const VekSurface* surface, const VekSurParam* onSurface1, const VekSurParam* onSurface2,
    const VekMathDirection* direction) {
  if (VekReportMissing(factory, edge1, point1, edge2, point2, surface)) return nullptr;
  // An operator without both parameters could be built, but its Run would stop at once.
  if (VekReportIf(!onSurface1 || !onSurface2)) return nullptr;
  return new VekCouplingProjectionOnSurface(factory, configuration, const_cast<VekEdgeCurve*>(edge1), point1,
                                            const_cast<VekEdgeCurve*>(edge2), point2, const_cast<VekSurface*>(surface),
                                            onSurface1, onSurface2, direction);
}
