#include "VekFactoryTools.h"
#include "VekIntersectionMultiSurfaceSW.h"
#include "pelmora/factories/IntersectionFactories.h"

VekIntersectionMultiSurface* VekIntersectionMultiSurface::CreateIntersectionMultiSurface(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekMultiSurface* first, VekMultiSurface* second,
    uchar interpolation, uchar hv) {
  if (!first || !second) return nullptr;
  if (interpolation) VekNotBuiltYet("VekIntersectionMultiSurfaceInterpol");
  if (hv) VekNotBuiltYet("VekIntersectionMultiSurfaceHV");
  return new VekIntersectionMultiSurfaceSW(factory, configuration, first, second);
}

VekIntersectionMultiSurface* VekCreateIntersectionMultiSurface(VekGeoFactory* factory,
                                                               VekSoftwareConfiguration* configuration,
                                                               VekMultiSurface* first, VekMultiSurface* second,
                                                               unsigned char interpolation, unsigned char hv) {
  return VekIntersectionMultiSurface::CreateIntersectionMultiSurface(factory, configuration, first, second,
                                                                     interpolation, hv);
}
