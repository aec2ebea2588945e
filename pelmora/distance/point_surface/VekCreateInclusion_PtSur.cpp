/*
 * Builds the operators that tell whether a point lies on a surface within a tolerance. Every form
 * ends in Make, which sets the border mode before the operator is finished with the wanted skill;
 * point objects are reduced to their coordinates on the way.
 */
#include "VekFactoryTools.h"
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
  // Reports a missing factory or surface and returns null before anything is allocated.
  if (VekReportMissing(factory, surface)) return nullptr;
  return Make(factory, configuration, point, surface, tolerance, flag, skill);
}

VekInclusionPtSur* VekCreateInclusion(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                      const VekPoint* point, const VekSurface* surface, double tolerance,
                                      unsigned char flag, VekSkillValue skill) {
  // The point has to be tested before its coordinates are taken; the rest is tested by the form
  // called next.
  if (VekReportMissing(point)) return nullptr;
  return VekCreateInclusion(factory, configuration, point->GetMathPoint(), surface, tolerance, flag, skill);
}

VekInclusionPtSur* CreateInclusion(VekGeoFactory* factory, const VekMathPoint& point, const VekSurface* surface,
                                   double tolerance, unsigned char flag, VekSkillValue skill) {
  // Runs without a configuration and reports no missing input itself.
  return Make(factory, nullptr, point, surface, tolerance, flag, skill);
}

VekInclusionPtSur* CreateInclusion(VekGeoFactory* factory, const VekPoint* point, const VekSurface* surface,
                                   double tolerance, unsigned char flag, VekSkillValue skill) {
  // Tests the point and the surface, but not the factory.
  if (VekReportMissing(point, surface)) return nullptr;
  return CreateInclusion(factory, point->GetMathPoint(), surface, tolerance, flag, skill);
}
