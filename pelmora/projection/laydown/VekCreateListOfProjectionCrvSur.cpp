/*
 * Creates the operator that projects a list of curves onto a list of surfaces, raising an input
 * error if either list is null, with a short form that leaves out the configuration.
 */
#include "VekFactoryTools.h"
#include "VekListOfProjectionCrvSurCx2.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/framework/VekRaiseInput.h"

VekListOfProjectionCrvSur* VekCreateProjection(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                               const VekListPtrVekCurve* curves, const VekListPtrVekSurface* surfaces,
                                               int nbU, int nbV, const VekMathDirection* direction,
                                               VekSkillValue skill) {
  // The error names one missing list only: where both are null, it is that of the surfaces.
  if (!curves || !surfaces)
    VekRaiseInput(VekGeoOpeInputError::NULLPointer, "VekListOfProjectionCrvSur", surfaces ? "VekCurve" : "VekSurface");
  return VekFinishOperator(
      new VekListOfProjectionCrvSurCx2(factory, configuration, curves, surfaces, nbU, nbV, direction), skill);
}

VekListOfProjectionCrvSur* CreateProjection(VekGeoFactory* factory, const VekListPtrVekCurve* curves,
                                            const VekListPtrVekSurface* surfaces, int nbU, int nbV,
                                            const VekMathDirection* direction, VekSkillValue skill) {
  // No configuration is made here: the constructor of the operator gets the null pointer.
  return VekCreateProjection(factory, nullptr, curves, surfaces, nbU, nbV, direction, skill);
}
