/*
 * Builds the operator that finds the smallest point, line or plane holding a set of curves. The
 * overloads funnel into the first one, which checks the arguments, creates the operator and passes
 * it with the skill value to VekFinishOperator. The others fill in what the caller left out: a
 * null configuration, null limits or a count of one.
 */
#include "VekCurve.h"
#include "VekFactoryTools.h"
#include "VekReportIf.h"
#include "pelmora/comparison/VekCurveAffineSupportCx2.h"
#include "pelmora/factories/CurveToolsFactories.h"

VekCurveAffineSupport* VekCreateCurveAffineSupport(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                   const VekCurve* const* curves, const VekCrvLimits* limits, int count,
                                                   VekSkillValue skill) {
  if (VekReportIf(!factory || !curves || count <= 0)) return nullptr;
  for (int i = 0; i < count; ++i)
    if (VekReportMissing(curves[i])) return nullptr;
  // The operator takes non-const curves, hence the cast. With null limits its constructor keeps
  // what GetLimits returns for each curve; otherwise limits must hold count entries.
  return VekFinishOperator<VekCurveAffineSupport>(
      new VekCurveAffineSupportCx2(factory, configuration, const_cast<VekCurve**>(curves), count, limits), skill);
}

VekCurveAffineSupport* VekCreateCurveAffineSupport(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                   const VekCurve* const* curves, int count, VekSkillValue skill) {
  return VekCreateCurveAffineSupport(factory, configuration, curves, nullptr, count, skill);
}

VekCurveAffineSupport* VekCreateCurveAffineSupport(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                   const VekCurve* curve, const VekCrvLimits& limits,
                                                   VekSkillValue skill) {
  // The address of a parameter is enough here, because the constructor copies the curve pointer
  // and the limits into its own parts before this call returns.
  return VekCreateCurveAffineSupport(factory, configuration, &curve, &limits, 1, skill);
}

VekCurveAffineSupport* VekCreateCurveAffineSupport(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                   const VekCurve* curve, VekSkillValue skill) {
  return VekCreateCurveAffineSupport(factory, configuration, &curve, nullptr, 1, skill);
}

VekCurveAffineSupport* CreateCurveAffineSupport(VekGeoFactory* factory, const VekCurve* const* curves, int count,
                                                VekSkillValue skill) {
  return VekCreateCurveAffineSupport(factory, nullptr, curves, nullptr, count, skill);
}

VekCurveAffineSupport* CreateCurveAffineSupport(VekGeoFactory* factory, const VekCurve* curve, VekSkillValue skill) {
  return VekCreateCurveAffineSupport(factory, nullptr, curve, skill);
}
