/*
 * Holds what a composed mapping needs apart from its surface, and builds the local mapping for a
 * given surface on request. CreateLocalMapping asks the first global mapping for a local one and
 * wraps that, with the four plane functions, in a composition. The first mapping is reached either
 * through an interface, which is reference counted here, or through a plain object pointer. The
 * functions are passed on as bare pointers, so they must outlive the local mappings as well.
 */
#include "pelmora/blend/VekSurTo2DGlobalCompositionMapping.h"

#include "VekIPGMSurTo2DGlobalMapping.h"
#include "VekOzmItfProtectedServices.h"
#include "VekSurTo2DCompositionMapping.h"
#include "pelmora/factories/BlendFactories.h"
#include "pelmora/framework/VekRaiseInput.h"

VekSurTo2DGlobalCompositionMapping::VekSurTo2DGlobalCompositionMapping(
    VekGeoFactory* factory, VekIPGMSurTo2DGlobalMapping* first, const VekMathFunctionXY* forwardX,
    const VekMathFunctionXY* forwardY, const VekMathFunctionXY* backX, const VekMathFunctionXY* backY)
    : VekSurTo2DGlobalMapping(factory, nullptr), interface_(first), forward_{forwardX, forwardY}, back_{backX, backY} {
  // This reference keeps the interface alive until the destructor releases it. The two calls must
  // stay paired, and both are skipped for a null interface.
  if (interface_) interface_->AddRef();
}

VekSurTo2DGlobalCompositionMapping::~VekSurTo2DGlobalCompositionMapping() {
  if (interface_) interface_->Release();
}

VEK_CLASS_RECORD(VekSurTo2DGlobalCompositionMapping, VekSurTo2DGlobalMapping)

VekSurTo2DMapping* VekSurTo2DGlobalCompositionMapping::CreateLocalMapping(VekSurface* surface, const double& unused,
                                                                          const VekSurLimits& limits) const {
  // The interface wins when there is one. Its object is looked up on each call and cast without a
  // check, so it must be a global mapping.
  const auto* const first =
      interface_ ? static_cast<const VekSurTo2DGlobalMapping*>(VekOzmItfProtectedServices::GetHandledObject(interface_))
                 : first_;
  if (!first) VekRaiseInput(VekGeoOpeInputError::FailingCreation, "VekSurTo2DCompositionMapping");
  // The parameter called unused does reach the first mapping. The local mapping is owned from here
  // on and then moved into the composition, which frees it; if it is null, the composition's
  // constructor raises the input error.
  std::unique_ptr<const VekSurTo2DMapping> local(first->CreateLocalMapping(surface, unused, limits));
  return new VekSurTo2DCompositionMapping(GetFactory(), surface, std::move(local), forward_, back_);
}

VekSurTo2DGlobalCompositionMapping* CreateCompositionMapping(
    VekGeoFactory* factory, const VekSurTo2DGlobalMapping* first, const VekMathFunctionXY* forwardX,
    const VekMathFunctionXY* forwardY, const VekMathFunctionXY* backX, const VekMathFunctionXY* backY) {
  return new VekSurTo2DGlobalCompositionMapping(factory, first, forwardX, forwardY, backX, backY);
}
VekSurTo2DGlobalCompositionMapping* CreateCompositionMapping(VekGeoFactory* factory, VekIPGMSurTo2DGlobalMapping* first,
                                                             const VekMathFunctionXY* forwardX,
                                                             const VekMathFunctionXY* forwardY,
                                                             const VekMathFunctionXY* backX,
                                                             const VekMathFunctionXY* backY) {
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
// Deleting null does nothing and the caller's pointer is cleared, so a second call with the same
// variable has no effect.
void RemoveMapping(VekSurTo2DGlobalCompositionMapping*& mapping) { delete mapping, mapping = nullptr; }
