/*
 * Makes a copy of a surface, cut down to given limits where it is a NURBS surface. The create
 * function checks its arguments and wraps them in an operator. Run picks one of two ways by the
 * surface type and stores the outcome for GetResult, which gives null until then.
 */
#include <memory>

#include "VekCloneManager.h"
#include "VekFactoryTools.h"
#include "VekNurbsSurface.h"
#include "VekReportIf.h"
#include "pelmora/approximation/VekNurbsSurfaceTools.h"
#include "pelmora/curve_tools/VekActiveCloneOnLimits.h"
#include "pelmora/factories/ApproximationFactories.h"
#include "pelmora/factories/CurveToolsFactories.h"
#include "pelmora/framework/VekConfigurationRef.h"

namespace {

class VekActiveCloneOnLimitsCx2 final : public VekActiveCloneOnLimits {
 public:
  VekActiveCloneOnLimitsCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface,
                            const VekSurLimits& limits)
      : VekActiveCloneOnLimits(factory), configuration_(configuration), surface_(surface), limits_(limits) {}

  int Run() override {
    // Other kinds are duplicated whole: limits_ plays no part here, so the caller may get a
    // surface larger than asked for.
    if (!surface_->IsATypeOf(VekNurbsSurface::kType)) {
      VekCloneManager manager(GetFactory(), VekCloneManagerDuplicate, nullptr);
      manager.Add(surface_);
      manager.Run();
      result_ = static_cast<VekSurface*>(manager.ReadImage(surface_));
      return 0;
    }
    const std::unique_ptr<VekNurbsSurfaceTools> tools(
        VekCreateNurbsSurfaceTools(GetFactory(), configuration_.Get(), surface_));
    // The code is 0 here as on success, so a null GetResult is the sign of failure.
    if (VekReportIf(!tools)) return 0;
    double lowU, lowV, highU, highV;
    limits_.GetExtremities(lowU, lowV, highU, highV);
    // Takes both U bounds before the V bounds, unlike GetExtremities, which gives the low corner
    // first.
    tools->ActiveSplit(lowU, highU, lowV, highV);
    tools->Run();
    result_ = tools->GetResultSurface();
    return 0;
  }
  VekSurface* GetResult() override { return result_; }

 private:
  VekConfigurationRef configuration_;
  VekSurface* surface_;
  VekSurLimits limits_;
  VekSurface* result_ = nullptr;
};

}  // namespace

VekActiveCloneOnLimits* VekCreateActiveCloneOnLimits(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                     const VekSurface* surface, const VekSurLimits& limits) {
  if (VekReportMissing(factory, surface)) return nullptr;
  return new VekActiveCloneOnLimitsCx2(factory, configuration, const_cast<VekSurface*>(surface), limits);
}
