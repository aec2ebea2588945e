/*
 * Creates the curve of constant u (kind 1) or constant v on a surface, or returns null when there
 * is none to give.
 */
#include "pelmora/curve_tools/VekExtractIsoParametricCurve.h"

#include <cmath>

#include "VekCylinder.h"
#include "VekError.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekInputError.h"
#include "VekSurLimits.h"
#include "pelmora/framework/VekGeoTools.h"

VekCurve* VekExtractIsoParametricCurve(int kind, const VekSurParam& param, VekSurface* surface, VekGeoFactory* factory,
                                       VekSoftwareConfiguration* configuration) {
  if (VekReportMissing(factory, surface)) return nullptr;
  // Callers may request a circle of a cylinder beyond the ends of the model.
  if (kind == 2 && surface->IsATypeOf(VekCylinder::kType) && std::fabs(param.GetParamV()) > factory->GetModelSize())
    return nullptr;
  const VekSurLimits limits = surface->GetLimits();
  // Ends of the requested curve at the limits of the surface. For kind 1 at u = 3 and limits from
  // (0, 0) to (10, 5), they become (3, 0) and (3, 5). If they are confused within the resolution,
  // no curve is made.
  VekSurParam low = limits.GetLow(), high = limits.GetHigh();
  for (VekSurParam* end : {&low, &high})
    if (kind == 1)
      end->SetParamU(param.GetParamU());
    else
      end->SetParamV(param.GetParamV());
  if (VekGeoTools::VekGetConfusion(factory, configuration, low, high, surface, factory->GetResolution()))
    return nullptr;
  try {
    return surface->CreateIsoParametricCurve(kind == 1 ? 1 : 2, param, factory);
  } catch (VekError::ThrowSmartPtr& error) {
    // Only an input error means "no curve"; other errors go on to the caller.
    if (!dynamic_cast<VekInputError*>(error.Get())) throw;
    return nullptr;
  }
}
