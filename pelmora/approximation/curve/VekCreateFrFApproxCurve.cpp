/*
 * Builds the curve approximation operator from a curve, from three coordinate functions, or from
 * two parameter functions on a surface. The overloads first check the pointers they need and
 * return null when one is missing. They then pass the new operator and the skill value to
 * VekFinishOperator, whose result goes back to the caller. The configuration is not checked here.
 */
#include "VekFactoryTools.h"
#include "VekReportIf.h"
#include "pelmora/approximation/VekFrFApproxCurveCx2.h"
#include "pelmora/factories/ApproximationFactories.h"

VekFrFApproxCurve* VekCreateFrFApproxCurve(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekCurve* curve, const VekCrvLimits& limits, double tolerance,
                                           int threeD, VekSkillValue skill) {
  if (VekReportMissing(factory, curve)) return nullptr;
  return VekFinishOperator(new VekFrFApproxCurveCx2(factory, configuration, curve, limits, tolerance, threeD), skill);
}

VekFrFApproxCurve* VekCreateFrFApproxCurve(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekMathFunctionX* x, const VekMathFunctionX* y,
                                           const VekMathFunctionX* z, const VekMathInterval& interval, double tolerance,
                                           VekSkillValue skill) {
  if (VekReportIf(!x || !y || !z || !factory)) return nullptr;
  return VekFinishOperator(new VekFrFApproxCurveCx2(factory, configuration, x, y, z, interval, tolerance), skill);
}

VekFrFApproxCurve* VekCreateFrFApproxCurve(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekMathFunctionX* u, const VekMathFunctionX* v,
                                           const VekMathInterval& interval, const VekSurface* support, double tolerance,
                                           VekSkillValue skill) {
  // The short circuit keeps VekReportMissing from running when u or v is null, so that case makes
  // its own VekOzmnull call below. A missing factory or support is left to VekReportMissing.
  if (!u || !v || VekReportMissing(factory, support)) {
    if (!u || !v) VekOzmnull();
    return nullptr;
  }
  return VekFinishOperator(
      new VekFrFApproxCurveCx2(factory, configuration, u, v, interval, const_cast<VekSurface*>(support), tolerance),
      skill);
}
