/*
 * Builds the operators that measure the least distance from a point to a curve or a multi form.
 * The overloads differ in what they test and convert before they construct a
 * VekDistanceMinPtCrvCx2 and hand it to VekFinishOperator with the skill value. Those that take a
 * VekPoint unwrap it and go on to a form with a VekMathPoint.
 */
#include "VekFactoryTools.h"
#include "VekOzmnull.h"
#include "VekPoint.h"
#include "pelmora/distance/VekDistanceMinPtCrvCx2.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/factories/FrameworkFactories.h"
#include "pelmora/framework/VekGeoUtility.h"

VekDistanceMinPtCrv* VekCreateDistanceMin(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                          const VekMathPoint& point, const VekCurve* curve, VekSkillValue skill) {
  // Missing input ends the call with null before the curve is converted or an operator is
  // allocated.
  if (VekReportMissing(factory, curve)) return nullptr;
  const VekCurve* native = VekGeoUtility::VekOzmNativeInterfaceImpl(curve);
  return VekFinishOperator(new VekDistanceMinPtCrvCx2(factory, configuration, point, native), skill);
}

VekDistanceMinPtCrv* VekCreateDistanceMin(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                          const VekPoint* point, const VekCurve* curve, VekSkillValue skill) {
  // The point is tested here because the next step dereferences it; factory and curve are tested
  // by the overload called there.
  if (VekReportMissing(point)) return nullptr;
  return VekCreateDistanceMin(factory, configuration, point->GetMathPoint(), curve, skill);
}

VekDistanceMinPtCrv* VekCreateDistanceMin(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                          const VekMathPoint& point, VekMathNurbsMultiForm* multiForm,
                                          VekSkillValue skill) {
  if (factory && multiForm)
    return VekFinishOperator(new VekDistanceMinPtCrvCx2(factory, configuration, point, multiForm), skill);
  // Reached when either the factory or the multi form is null.
  VekOzmnull();
  return nullptr;
}

// --- Without configuration: only the form with a point object checks its inputs.

VekDistanceMinPtCrv* CreateDistanceMin(VekGeoFactory* factory, const VekMathPoint& point, const VekCurve* curve,
                                       VekSkillValue skill) {
  // The curve goes in without the native conversion that the form with a configuration makes.
  return VekFinishOperator(new VekDistanceMinPtCrvCx2(factory, nullptr, point, VekGivenOrNull(curve)), skill);
}

VekDistanceMinPtCrv* CreateDistanceMin(VekGeoFactory* factory, const VekPoint* point, const VekCurve* curve,
                                       VekSkillValue skill) {
  // Tests the point and the curve; the factory is passed on as given.
  if (VekReportMissing(point, curve)) return nullptr;
  return CreateDistanceMin(factory, point->GetMathPoint(), curve, skill);
}

VekDistanceMinPtCrv* CreateDistanceMin(VekGeoFactory* factory, const VekMathPoint& point,
                                       VekMathNurbsMultiForm* multiForm, VekSkillValue skill) {
  return VekFinishOperator(new VekDistanceMinPtCrvCx2(factory, nullptr, point, multiForm), skill);
}

VekDistanceMinPtCrv* CreateDistanceMinPtCrvVORNE(VekGeoFactory* factory, const VekPoint* point, const VekCurve* curve,
                                                 VekSkillValue skill) {
  // The conversion runs before CreateDistanceMin tests its inputs, so the curve goes through
  // VekGivenOrNull first.
  return CreateDistanceMin(factory, point, VekGeoUtility::VekOzmNativeInterfaceImpl(VekGivenOrNull(curve)), skill);
}

VekDistanceMinPtCrv* VekCreateDistanceMinPtCrvVORNE(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                    const VekPoint* point, const VekCurve* curve, VekSkillValue skill) {
  // No conversion is needed here, since the overload this ends in makes it.
  return VekCreateDistanceMin(factory, configuration, point, curve, skill);
}
