#include "VekCurve.h"
#include "VekFactoryTools.h"
#include "VekSurface.h"
#include "pelmora/factories/FrameworkFactories.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/framework/VekGeoUtility.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/projection/VekProjectionCrvSurGen.h"

VekProjectionCrvSur* VekCreateProjection(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         const VekCurve* curve, const VekCrvLimits* onCurve, const VekSurface* surface,
                                         const VekSurLimits* onSurface, const VekMathDirection* direction,
                                         VekSkillValue skill) {
  if (VekIsMissing(curve, surface))
    VekRaiseInput(VekGeoOpeInputError::NULLPointer, "VekProjectionCrvSur",
                  VekIsMissing(curve) ? "VekCurve" : "VekSurface");
  auto* const native = const_cast<VekCurve*>(VekGeoUtility::VekOzmNativeInterfaceImpl(curve));
  return VekFinishOperator(new VekProjectionCrvSurGen(factory, configuration, const_cast<VekSurface*>(surface),
                                                      onSurface ? *onSurface : surface->GetLimits(), native,
                                                      onCurve ? *onCurve : native->GetLimits(), direction),
                           skill);
}

VekProjectionCrvSur* CreateProjection(VekGeoFactory* factory, const VekCurve* curve, const VekCrvLimits* onCurve,
                                      const VekSurface* surface, const VekSurLimits* onSurface,
                                      const VekMathDirection* direction, VekSkillValue skill) {
  return VekCreateProjection(factory, nullptr, curve, onCurve, surface, onSurface, direction, skill);
}

VekProjectionCrvSur* CreateProjectionCrvSurVORNE(VekGeoFactory* factory, const VekCurve* curve,
                                                 const VekCrvLimits* onCurve, const VekSurface* surface,
                                                 const VekSurLimits* onSurface, const VekMathDirection* direction,
                                                 VekSkillValue skill) {
  return VekCreateProjection(factory, nullptr, curve, onCurve, surface, onSurface, direction, skill);
}
