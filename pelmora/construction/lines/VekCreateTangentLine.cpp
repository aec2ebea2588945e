/*
 * Builds the operators that find tangent lines between two curves on a surface, or from a point to
 * such a curve. The builders check their arguments first, raising an input error for a missing one
 * or, when checkSupports is set, for two that lie on different surfaces. Only then is the operator
 * made and passed with the skill to VekFinishOperator.
 */
#include "VekFactoryTools.h"
#include "VekPCurve.h"
#include "VekPointOnSurface.h"
#include "pelmora/construction/VekTangentLinePCrvPCrvCx2.h"
#include "pelmora/construction/VekTangentLinePtPCrvCx2.h"
#include "pelmora/factories/ConstructionFactories.h"
#include "pelmora/framework/VekRaiseInput.h"

VekTangentLinePCrvPCrv* VekCreateTangentLinePCrvPCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                     const VekPCurve* curve1, const VekPCurve* curve2,
                                                     VekSkillValue skill, short checkSupports) {
  // The null test has to come first, because the surface test below reads through both pointers.
  if (VekIsMissing(curve1, curve2))
    VekRaiseInput(VekGeoOpeInputError::NULLPointer, "VekTangentLinePCrvPCrv", "VekPCurve");
  if (checkSupports && curve1->GetSurface() != curve2->GetSurface())
    VekRaiseInput(VekGeoOpeInputError::IncompatibleArgument, "VekPCurve", "VekSurface");
  return VekFinishOperator(new VekTangentLinePCrvPCrvCx2(factory, configuration, curve1, curve2, checkSupports), skill);
}

VekTangentLinePtPCrv* VekCreateTangentLinePtPCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                 const VekPointOnSurface* point, const VekPCurve* curve,
                                                 VekSkillValue skill, short checkSupports) {
  if (VekIsMissing(curve)) VekRaiseInput(VekGeoOpeInputError::NULLPointer, "VekTangentProjectionPtPCrv", "VekPCurve");
  if (VekIsMissing(point))
    VekRaiseInput(VekGeoOpeInputError::NULLPointer, "VekTangentProjectionPtPCrv", "VekPointOnSurface");
  // With checkSupports at zero, different surfaces are accepted here; the operator gets the same
  // flag for the checks in its setters.
  if (checkSupports && point->GetSurface() != curve->GetSurface())
    VekRaiseInput(VekGeoOpeInputError::IncompatibleArgument, "VekPointOnSurface and VekPCurve");
  return VekFinishOperator(new VekTangentLinePtPCrvCx2(factory, configuration, point, curve, checkSupports), skill);
}

VekTangentLinePtPCrv* CreateTangentLinePtPCrv(VekGeoFactory* factory, const VekPointOnSurface* point,
                                              const VekPCurve* curve, VekSkillValue skill, short checkSupports) {
  // Callers that have no configuration come through here, and the operator gets null in its place.
  return VekCreateTangentLinePtPCrv(factory, nullptr, point, curve, skill, checkSupports);
}
