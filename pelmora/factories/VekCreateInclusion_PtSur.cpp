#include "VekFactoryTools.h"
#include "VekOzmnull.h"
#include "VekPoint.h"
#include "pelmora/distance/VekInclusionPtSurImp.h"
#include "pelmora/factories/DistanceFactories.h"

// `flag`: whether a nearest place on the border of the limits counts.
static VekInclusionPtSur* Make(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                               const VekMathPoint& point, const VekSurface* surface, double tolerance,
                               unsigned char flag, VekSkillValue skill) {
  auto* op = new VekInclusionPtSurImp(factory, configuration, point, VekGivenOrNull(surface), tolerance);
  op->SetBorderSolutionMode(flag != 0);
  return VekFinishOperator(op, skill);
}

VekInclusionPtSur* VekCreateInclusion(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                      const VekMathPoint& point, const VekSurface* surface, double tolerance,
                                      unsigned char flag, VekSkillValue skill) {
  if (!VekIsMissing(factory, surface)) return Make(factory, configuration, point, surface, tolerance, flag, skill);
  VekOzmnull();
  return nullptr;
}

VekInclusionPtSur* VekCreateInclusion(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                      const VekPoint* point, const VekSurface* surface, double tolerance,
                                      unsigned char flag, VekSkillValue skill) {
  if (!VekIsMissing(point))
    return VekCreateInclusion(factory, configuration, point->GetMathPoint(), surface, tolerance, flag, skill);
  VekOzmnull();
  return nullptr;
}

VekInclusionPtSur* CreateInclusion(VekGeoFactory* factory, const VekMathPoint& point, const VekSurface* surface,
                                   double tolerance, unsigned char flag, VekSkillValue skill) {
  return Make(factory, nullptr, point, surface, tolerance, flag, skill);
}

VekInclusionPtSur* CreateInclusion(VekGeoFactory* factory, const VekPoint* point, const VekSurface* surface,
                                   double tolerance, unsigned char flag, VekSkillValue skill) {
  if (!VekIsMissing(point, surface))
    return CreateInclusion(factory, point->GetMathPoint(), surface, tolerance, flag, skill);
  VekOzmnull();
  return nullptr;
}
