/*
 * Creates a VekTangentSurSurSingular from two surfaces and a parameter on each of them. With a
 * missing factory or surface nothing is created and nullptr comes back; the parameters are
 * references and need no such test.
 */
#include "VekFactoryTools.h"
#include "VekSurface.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekTangentSurSurSingular.h"

VekTangentSurSurSingular* VekCreateTangentSurSurSingular(VekGeoFactory* factory,
                                                         VekSoftwareConfiguration* configuration,
                                                         const VekSurface* first, const VekSurParam& onFirst,
                                                         const VekSurface* second, const VekSurParam& onSecond) {
  if (VekReportMissing(factory, first, second)) return nullptr;
  return new VekTangentSurSurSingular(factory, configuration, const_cast<VekSurface*>(first), onFirst,
                                      const_cast<VekSurface*>(second), onSecond);
}
