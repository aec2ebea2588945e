/*
 * Checks a plane and a surface given for intersection and builds the operator that suits them.
 * Null or identical operands raise an input error, while a missing factory yields a null pointer.
 * The public entry passes on to the inner one with no configuration.
 */
#include "VekFactoryTools.h"
#include "VekIntersectionPlnPlnCx2.h"
#include "VekIntersectionPlnSurCx2.h"
#include "VekPlane.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/framework/VekRaiseInput.h"

VekIntersectionSurSur* VekCreateIntersectionPlnSur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                   const VekPlane* plane, const VekSurface* surface,
                                                   VekSkillValue skill) {
  if (VekIsMissing(plane, surface)) VekRaiseInput(VekGeoOpeInputError::NULLPointer, "VekIntersection", "VekSurface");
  if (plane == surface) VekRaiseInput(VekGeoOpeInputError::SameArgument, "Intersection", "VekSurface");
  if (VekReportMissing(factory)) return nullptr;
  auto* const first = const_cast<VekPlane*>(plane);
  auto* const second = const_cast<VekSurface*>(surface);
  // The basic surface decides, so any surface that rests on a plane also goes to the operator for
  // two planes.
  if (surface->GetBasicSurface()->IsATypeOf(VekPlane::kType))
    return VekFinishOperator(new VekIntersectionPlnPlnCx2(factory, configuration, first, second), skill);
  // The final 0 makes the surface operand 0 and the plane operand 1, whereas the branch above
  // keeps the plane first.
  return VekFinishOperator(new VekIntersectionPlnSurCx2(factory, configuration, first, second, 0), skill);
}

VekIntersectionSurSur* CreateIntersectionPlnSur(VekGeoFactory* factory, const VekPlane* plane,
                                                const VekSurface* surface, VekSkillValue skill) {
  return VekCreateIntersectionPlnSur(factory, nullptr, plane, surface, skill);
}
