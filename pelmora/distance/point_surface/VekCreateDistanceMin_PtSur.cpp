/*
 * Builds the operators for the least distance between a point and a surface. The forms taking a
 * point object turn it into coordinates and pass on to the forms taking coordinates, and all of
 * them end in Make, which sets up the operator before finishing it with the wanted skill. They
 * differ in which inputs they check and in whether they pass on a configuration and limits.
 */
#include "VekFactoryTools.h"
#include "VekPoint.h"
#include "pelmora/distance/VekDistanceMinPtSurImp.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/factories/FrameworkFactories.h"

// `flag`: whether a nearest place on the border of the limits counts.
static VekDistanceMinPtSur* Make(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                 const VekMathPoint& point, const VekSurface* surface, const VekSurLimits* limits,
                                 unsigned char flag, VekSkillValue skill) {
  auto* op = new VekDistanceMinPtSurImp(factory, configuration, point, VekGivenOrNull(surface));
  // Without limits the operator keeps those it was constructed with. Limits and border mode must
  // both be set before VekFinishOperator, which receives the skill and ends the setup.
  if (limits) op->SetLimits(*limits);
  op->SetBorderSolutionMode(flag != 0);
  return VekFinishOperator(op, skill);
}

VekDistanceMinPtSur* VekCreateDistanceMinLim(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                             const VekMathPoint& point, const VekSurface* surface,
                                             const VekSurLimits* limits, unsigned char flag, VekSkillValue skill) {
  // A missing input is reported and answered with null, before an operator is allocated.
  if (VekReportMissing(factory, surface)) return nullptr;
  return Make(factory, configuration, point, surface, limits, flag, skill);
}

VekDistanceMinPtSur* VekCreateDistanceMinLim(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                             const VekPoint* point, const VekSurface* surface,
                                             const VekSurLimits* limits, unsigned char flag, VekSkillValue skill) {
  // Only the point is tested here, because it is dereferenced on the next line; the form called
  // there tests the factory and the surface.
  if (VekReportMissing(point)) return nullptr;
  return VekCreateDistanceMinLim(factory, configuration, point->GetMathPoint(), surface, limits, flag, skill);
}

VekDistanceMinPtSur* VekCreateDistanceMin(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                          const VekMathPoint& point, const VekSurface* surface, unsigned char flag,
                                          VekSkillValue skill) {
  // Null limits mean that no restriction is set on the surface.
  return VekCreateDistanceMinLim(factory, configuration, point, surface, nullptr, flag, skill);
}

VekDistanceMinPtSur* VekCreateDistanceMin(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                          const VekPoint* point, const VekSurface* surface, unsigned char flag,
                                          VekSkillValue skill) {
  // The point is still an object here, so this reaches the form that checks it before use.
  return VekCreateDistanceMinLim(factory, configuration, point, surface, nullptr, flag, skill);
}

// --- Without configuration: only the form with a point object checks its inputs.

VekDistanceMinPtSur* CreateDistanceMin(VekGeoFactory* factory, const VekMathPoint& point, const VekSurface* surface,
                                       unsigned char flag, VekSkillValue skill) {
  // A missing surface is not reported here; Make passes it through VekGivenOrNull to the operator.
  return Make(factory, nullptr, point, surface, nullptr, flag, skill);
}

VekDistanceMinPtSur* CreateDistanceMin(VekGeoFactory* factory, const VekPoint* point, const VekSurface* surface,
                                       unsigned char flag, VekSkillValue skill) {
  // The factory is not part of this test, unlike in the forms with a configuration.
  if (VekReportMissing(point, surface)) return nullptr;
  return CreateDistanceMin(factory, point->GetMathPoint(), surface, flag, skill);
}

VekDistanceMinPtSur* CreateDistanceMinPtSurVORNE(VekGeoFactory* factory, const VekPoint* point,
                                                 const VekSurface* surface, unsigned char flag, VekSkillValue skill) {
  // Takes a point object, and so gets the checks of that form.
  return CreateDistanceMin(factory, point, surface, flag, skill);
}

VekDistanceMinPtSur* VekCreateDistanceMinPtSurVORNE(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                    const VekPoint* point, const VekSurface* surface,
                                                    unsigned char flag, VekSkillValue skill) {
  // Passes the configuration on, so the factory is checked here as well as the point and the
  // surface.
  return VekCreateDistanceMin(factory, configuration, point, surface, flag, skill);
}
