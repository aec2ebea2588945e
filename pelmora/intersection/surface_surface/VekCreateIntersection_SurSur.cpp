/*
 * Picks and creates the operator that intersects two surfaces. Their basic surfaces serve only for
 * the choice: two planes come first, then a plane with a surface that the special test accepts,
 * and the general operator takes what is left. The chosen operator still gets the surfaces as they
 * were passed. CreateIntersection and CreateIntersectionSurSurVORNE make the same choice without a
 * configuration, while VekCreateIntersectionSurSurGen creates its operator directly.
 */
#include "VekFactoryTools.h"
#include "VekIntersectionPlnPlnCx2.h"
#include "VekIntersectionPlnSurCx2.h"
#include "VekIsPlnSurSpecial.h"
#include "VekPlane.h"
#include "VekSurface.h"
#include "pelmora/factories/FrameworkFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/intersection/VekIntersectionSurSurWithInits.h"

VekIntersectionSurSur* VekCreateIntersection(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                             const VekSurface* first, const VekSurface* second, VekSkillValue skill) {
  // Bad surfaces are raised before the factory is looked at, so they count even when that is
  // missing, too.
  if (VekIsMissing(first, second)) VekRaiseInput(VekGeoOpeInputError::NULLPointer, "VekIntersection", "VekSurface");
  if (first == second) VekRaiseInput(VekGeoOpeInputError::SameArgument, "Intersection", "VekSurface");
  if (VekReportMissing(factory)) return nullptr;
  VekSurface* const surfaces[2] = {const_cast<VekSurface*>(first), const_cast<VekSurface*>(second)};
  const VekPlane* planes[2];
  for (int i = 0; i < 2; ++i) {
    const VekSurface* const basic = surfaces[i]->GetBasicSurface();
    planes[i] = basic->IsATypeOf(VekPlane::kType) ? static_cast<const VekPlane*>(basic) : nullptr;
  }
  if (planes[0] && planes[1])
    return VekFinishOperator(new VekIntersectionPlnPlnCx2(factory, configuration, surfaces[0], surfaces[1]), skill);
  // The plane goes in first, whichever argument it was, and the last flag tells whether that is
  // the order of the caller. With the plane as second argument, side is 1 and the operator gets
  // (second, first, false).
  for (const short side : {0, 1})
    if (planes[side] &&
        VekIsPlnSurSpecial(factory, configuration, *planes[side], *surfaces[1 - side]->GetBasicSurface()))
      return VekFinishOperator(
          new VekIntersectionPlnSurCx2(factory, configuration, surfaces[side], surfaces[1 - side], side == 0), skill);
  return VekFinishOperator(new VekIntersectionSurSurWithInits(factory, configuration, surfaces[0], surfaces[1]), skill);
}

VekIntersectionSurSur* CreateIntersection(VekGeoFactory* factory, const VekSurface* first, const VekSurface* second,
                                          VekSkillValue skill, unsigned char) {
  return VekCreateIntersection(factory, nullptr, first, second, skill);
}

VekIntersectionSurSur* CreateIntersectionSurSurVORNE(VekGeoFactory* factory, const VekSurface* first,
                                                     const VekSurface* second, VekSkillValue skill) {
  return VekCreateIntersection(factory, nullptr, first, second, skill);
}

VekIntersectionSurSurGen* VekCreateIntersectionSurSurGen(VekGeoFactory* factory,
                                                         VekSoftwareConfiguration* configuration,
                                                         const VekSurface* first, const VekSurface* second) {
  // Here a missing surface yields nullptr like a missing factory, where VekCreateIntersection
  // raises an input error.
  if (VekReportMissing(factory) || VekReportMissing(first, second)) return nullptr;
  return new VekIntersectionSurSurGen(factory, configuration, const_cast<VekSurface*>(first),
                                      const_cast<VekSurface*>(second));
}
