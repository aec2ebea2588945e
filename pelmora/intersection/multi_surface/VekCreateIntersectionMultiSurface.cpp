/*
 * Chooses the kind of operator that intersects two multi-surfaces, from the caller's two options
 * and two switches, and returns a new one, or null if either grid is null.
 */
#include "VekIntersectionMultiSurfaceHV.h"
#include "VekIntersectionMultiSurfaceInterpol.h"
#include "VekIntersectionMultiSurfaceSW.h"
#include "VekMultiSurfaceIntersectionFlags.h"
#include "VekOzmOutput.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/framework/VekSwitchInteger.h"

VekIntersectionMultiSurface* VekIntersectionMultiSurface::CreateIntersectionMultiSurface(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekMultiSurface* first, VekMultiSurface* second,
    uchar interpolation, uchar hv) {
  if (!first || !second) return nullptr;
  // Both switches are read once, at the first call that has both grids; later changes to them have
  // no effect here.
  static const bool prefersTracks = VekSwitchInteger("IntersectionMultiSurfaceBrenmarkFashion") != 0;
  static const bool backsUpByTracks = VekSwitchInteger("IntersectionMultiSurfaceBrenmarkFashionAsBackup") != 0;
  if (!interpolation && !hv && !prefersTracks)
    return new VekIntersectionMultiSurfaceSW(factory, configuration, first, second);
  // Without interpolation, either hv or the first switch is enough to get here. The backup switch
  // sends interpolation requests here as well, so the last operator is created only if
  // interpolation is set and that switch is off.
  if (!interpolation || backsUpByTracks)
    return new VekIntersectionMultiSurfaceHV(factory, configuration, first, second);
  // An inactive flag only leads to this message; the operator created is the same either way.
  if (!VekMultiSurfaceIntersectionFlags::IsActive(VekMultiSurfaceIntersectionFlags::K2V_InterpolCx2))
    VekOzmOutput::GetOut() << "!!!! CreateIntersectionMultiSurface :: <<Z3M_InterpolCx2>> cannot be deactivated : The "
                              "previous code has been removed an reused in current version \n";
  return new VekIntersectionMultiSurfaceInterpol(factory, configuration, first, second);
}

VekIntersectionMultiSurface* VekCreateIntersectionMultiSurface(VekGeoFactory* factory,
                                                               VekSoftwareConfiguration* configuration,
                                                               VekMultiSurface* first, VekMultiSurface* second,
                                                               unsigned char interpolation, unsigned char hv) {
  return VekIntersectionMultiSurface::CreateIntersectionMultiSurface(factory, configuration, first, second,
                                                                     interpolation, hv);
}
