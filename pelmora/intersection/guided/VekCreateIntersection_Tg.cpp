/*
 * Makes the intersection operator that starts from two guides, once the factory, both surfaces and
 * both guides are known to be there; otherwise the result is nullptr and no operator is made.
 */
#include "VekFactoryTools.h"
#include "VekPCurve.h"
#include "VekSurface.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionSurSurTg.h"

VekIntersectionSurSurTg* VekCreateIntersectionSurSurTg(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                       const VekSurface* first, const VekSurface* second,
                                                       const VekPCurve* guide1, const VekPCurve* guide2,
                                                       const VekSurLimits& limits1, const VekSurLimits& limits2,
                                                       const VekCrvLimits& guideLimits1,
                                                       const VekCrvLimits& guideLimits2, short orientation) {
  if (VekReportMissing(factory) || VekReportMissing(first, second) || VekReportMissing(guide1, guide2)) return nullptr;
  // The constructor takes the surfaces without const, hence the casts. Limits and orientation are
  // passed on as they come.
  return new VekIntersectionSurSurTg(factory, configuration, const_cast<VekSurface*>(first),
                                     const_cast<VekSurface*>(second), guide1, guide2, limits1, limits2, guideLimits1,
                                     guideLimits2, orientation);
}
