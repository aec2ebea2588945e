/*
 * Builds the operator that lengthens a surface on one side or corner, and passes it through
 * VekFinishOperator with the requested skill.
 */
#include "VekFactoryTools.h"
#include "pelmora/extension/VekExtrapolSurface.h"
#include "pelmora/factories/ExtensionFactories.h"

VekExtrapolSurface* CreateExtrapolation(VekGeoFactory* factory, const VekSurface* surface, const VekSurParam* from,
                                        VekExtrapolSurface::VekSurfaceSide side, const VekMathVector2D& extension,
                                        short allowCreation, VekSkillValue skill,
                                        VekSoftwareConfiguration* configuration,
                                        VekExtrapolSurface::VekExtrapolVectForm form) {
  // The const is cast away because a run can change the given surface itself, as Extend relies on.
  return VekFinishOperator(new VekExtrapolSurface(factory, const_cast<VekSurface*>(surface), from, side, extension,
                                                  allowCreation, configuration, form),
                           skill);
}
