/*
 * Creates reflect curve operators for light given as a direction or as an eye point: the first
 * becomes a cylindrical operator, the second a conical one. Both pass through VekFinishOperator
 * together with the caller's skill value.
 */
#include "VekFactoryTools.h"
#include "VekPoint.h"
#include "VekSurface.h"
#include "pelmora/characteristic/VekConicalReflectCurveCx2.h"
#include "pelmora/characteristic/VekCylindricalReflectCurveCx2.h"
#include "pelmora/factories/CharacteristicFactories.h"

VekReflectCurve* VekCreateReflectCurve(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                       const VekSurface* surface, const VekMathDirection& light, double angle,
                                       VekSkillValue skill) {
  // The constructor takes a plain pointer, so the const of the caller's surface is cast away here.
  return VekFinishOperator(new VekCylindricalReflectCurveCx2(
                               factory, configuration, const_cast<VekSurface*>(VekGivenOrNull(surface)), light, angle),
                           skill);
}

VekReflectCurve* VekCreateReflectCurve(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                       const VekSurface* surface, const VekPoint* eye, double angle,
                                       VekSkillValue skill) {
  // Surface and eye both lose their const for the constructor, so the operator could change
  // objects that the caller passed as const.
  return VekFinishOperator(
      new VekConicalReflectCurveCx2(factory, configuration, const_cast<VekSurface*>(VekGivenOrNull(surface)),
                                    const_cast<VekPoint*>(VekGivenOrNull(eye)), angle),
      skill);
}
