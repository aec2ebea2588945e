/*
 * Tells whether two points both lie on one isoparametric curve of a surface, by running a single
 * inclusion operator on that curve, once for each point.
 */
#include "pelmora/extension/ArePointsOnIsopar.h"

#include <memory>

#include "VekError.h"
#include "VekFactoryTools.h"
#include "VekInputError.h"
#include "VekSurface.h"
#include "VekTemporary.h"
#include "pelmora/distance/VekInclusionPtCrv.h"
#include "pelmora/factories/DistanceFactories.h"

bool ArePointsOnIsopar(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface,
                       VekIsoParameter iso, const VekSurParam& param, const VekMathPoint& first,
                       const VekMathPoint& second, const double& tolerance) {
  if (VekReportMissing(factory, surface)) return false;
  VekCurve* line = nullptr;
  try {
    line = surface->CreateIsoParametricCurve(iso, param, factory);
  } catch (VekError::ThrowSmartPtr& error) {
    // An input error counts as the surface having no such curve, which makes the answer false;
    // other errors go on to the caller.
    if (!dynamic_cast<VekInputError*>(error.Get())) throw;
  }
  if (!line) return false;
  // Declared before the operator, so that the curve outlives the operator built on it.
  const VekTemporary<VekCurve> owned(line);
  const std::unique_ptr<VekInclusionPtCrv> op(VekCreateInclusion(factory, configuration, first, line, tolerance));
  op->Run();
  if (op->GetNumberOfPoints() <= 0) return false;
  op->SetPoint(second);
  op->Run();
  return op->GetNumberOfPoints() > 0;
}
