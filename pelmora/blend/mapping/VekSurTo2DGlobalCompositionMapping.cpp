#include "pelmora/blend/VekSurTo2DGlobalCompositionMapping.h"

#include "VekSurTo2DCompositionMapping.h"
#include "pelmora/factories/BlendFactories.h"
#include "pelmora/framework/VekRaiseInput.h"

VekSurTo2DMapping* VekSurTo2DGlobalCompositionMapping::CreateLocalMapping(VekSurface* surface, const double& unused,
                                                                          const VekSurLimits& limits) const {
  if (!first_) VekRaiseInput(VekGeoOpeInputError::FailingCreation, "VekSurTo2DCompositionMapping");
  std::unique_ptr<const VekSurTo2DMapping> local(first_->CreateLocalMapping(surface, unused, limits));
  return new VekSurTo2DCompositionMapping(GetFactory(), surface, std::move(local), forward_, back_);
}

VekSurTo2DGlobalCompositionMapping* CreateCompositionMapping(
    VekGeoFactory* factory, const VekSurTo2DGlobalMapping* first, const VekMathFunctionXY* forwardX,
    const VekMathFunctionXY* forwardY, const VekMathFunctionXY* backX, const VekMathFunctionXY* backY) {
  return new VekSurTo2DGlobalCompositionMapping(factory, first, forwardX, forwardY, backX, backY);
}
VekSurTo2DGlobalCompositionMapping* VekCreateCompositionMapping(VekGeoFactory* factory, VekSoftwareConfiguration*,
                                                                const VekSurTo2DGlobalMapping* first,
                                                                const VekMathFunctionXY* forwardX,
                                                                const VekMathFunctionXY* forwardY,
                                                                const VekMathFunctionXY* backX,
                                                                const VekMathFunctionXY* backY) {
  return CreateCompositionMapping(factory, first, forwardX, forwardY, backX, backY);
}
void RemoveMapping(VekSurTo2DGlobalCompositionMapping*& mapping) { delete mapping, mapping = nullptr; }
