/*
 * Builds projections of a point on a curve: the overloads check their input, make a
 * VekProjectionPtCrvCx2 and pass it with the skill value through VekFinishOperator, whose result
 * the caller gets.
 */
#include "VekFactoryTools.h"
#include "VekPoint.h"
#include "pelmora/factories/FrameworkFactories.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/framework/VekGeoUtility.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/projection/VekProjectionPtCrvCx2.h"

VekProjectionPtCrv* VekCreateProjection(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                        const VekMathPoint& point, const VekCurve* curve, const VekCrvLimits& limits,
                                        const VekMathDirection* direction, VekSkillValue skill) {
  // The check comes first because the next step already asks the curve for its native interface.
  if (VekIsMissing(curve)) VekRaiseInput(VekGeoOpeInputError::NULLPointer, "VekProjectionPtCrv", "VekCurve");
  // Held by a unique_ptr so that the operator is deleted if SetLimits throws; release() then hands
  // it on.
  std::unique_ptr<VekProjectionPtCrv> op(new VekProjectionPtCrvCx2(
      factory, configuration, point, VekGeoUtility::VekOzmNativeInterfaceImpl(curve), direction));
  // Replaces the curve's own limits, which the constructor has set.
  op->SetLimits(limits);
  return VekFinishOperator(op.release(), skill);
}

VekProjectionPtCrv* VekCreateProjection(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                        const VekPoint* point, const VekCurve* curve, const VekMathDirection* direction,
                                        VekSkillValue skill) {
  // With both missing the message names the curve; the point is named only if the curve is there.
  if (VekIsMissing(point, curve))
    VekRaiseInput(VekGeoOpeInputError::NULLPointer, "VekProjectionPtCrv",
                  VekIsMissing(curve) ? "VekCurve" : "VekPoint");
  return VekFinishOperator(new VekProjectionPtCrvCx2(factory, configuration, point->GetMathPoint(),
                                                     VekGeoUtility::VekOzmNativeInterfaceImpl(curve), direction),
                           skill);
}

VekProjectionPtCrv* CreateProjection(VekGeoFactory* factory, const VekPoint* point, const VekCurve* curve,
                                     const VekMathDirection* direction, VekSkillValue skill) {
  // No configuration is passed on here, so the operator gets a null one.
  return VekCreateProjection(factory, nullptr, point, curve, direction, skill);
}

VekProjectionPtCrv* CreateProjectionPtCrvVORNE(VekGeoFactory* factory, const VekPoint* point, const VekCurve* curve,
                                               const VekMathDirection* direction, VekSkillValue skill) {
  return VekCreateProjection(factory, nullptr, point, curve, direction, skill);
}
