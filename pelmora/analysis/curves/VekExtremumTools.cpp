#include "pelmora/analysis/VekExtremumTools.h"

#include "OzmTkCompatCtx.h"
#include "VekCloneManager.h"
#include "VekCurve.h"
#include "VekGeoFactory.h"
#include "pelmora/distance/VekDistanceMinMaxCrvCrv.h"

namespace {

using Reals = VekRawColldouble;

// A curve of its own for one call: the caller's is not touched.
class Copy {
 public:
  Copy(VekGeoFactory* factory, const VekCurve* curve)
      : factory_(factory), clones_(factory, VekCloneManagerCopy, nullptr) {
    clones_.Add(curve);
    clones_.Run();
    copy_ = static_cast<VekCurve*>(clones_.ReadImage(curve));
  }
  Copy(const Copy&) = delete;
  Copy& operator=(const Copy&) = delete;
  ~Copy() {
    if (copy_) factory_->Remove(copy_, 1);
  }
  VekCurve* Get() const { return copy_; }

 private:
  VekGeoFactory* factory_;
  VekCloneManager clones_;
  VekCurve* copy_ = nullptr;
};

void Move(VekListPtrVekCrvParam& from, Reals& to) {
  for (int i = 1; i <= from.Size(); ++i) {
    to.Append(from[i]->GetParam());
    delete from[i];
  }
  from.RemoveAll();
}

int Measure(unsigned mode, VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve1,
            const VekCrvLimits& limits1, VekCurve* curve2, const VekCrvLimits& limits2, Reals& distances,
            Reals& params1, Reals& params2) {
  for (Reals* list : {&distances, &params1, &params2}) list->RemoveAll();
  if (!factory || factory->GetStatus() != 0 || !configuration || !curve1 || !curve2) return E_INVALIDARG;
  const Copy first(factory, curve1), second(factory, curve2);
  if (!first.Get() || !second.Get()) return E_FAIL;
  VekError* error = VekGuard([&] {
    VekDistanceMinMaxCrvCrv op(factory, configuration, first.Get(), limits1, second.Get(), limits2, mode);
    op.Run();
    op.GetDistances(distances);
    VekListPtrVekCrvParam params;
    op.GetParamsOnFirst(params);
    Move(params, params1);
    op.GetParamsOnSecond(params);
    Move(params, params2);
  });
  if (!error) return S_OK;
  Flush(error);
  return E_FAIL;
}

}  // namespace

int VekExtremumTools::GetMinDistance(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve1,
                                     const VekCrvLimits& limits1, VekCurve* curve2, const VekCrvLimits& limits2,
                                     Reals& distances, Reals& params1, Reals& params2) {
  return Measure(VekDistanceMinMaxCrvCrv::GlobalMinimum, factory, configuration, curve1, limits1, curve2, limits2,
                 distances, params1, params2);
}

int VekExtremumTools::GetMaxDistance(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve1,
                                     const VekCrvLimits& limits1, VekCurve* curve2, const VekCrvLimits& limits2,
                                     Reals& distances, Reals& params1, Reals& params2) {
  return Measure(VekDistanceMinMaxCrvCrv::GlobalMaximum, factory, configuration, curve1, limits1, curve2, limits2,
                 distances, params1, params2);
}

int VekExtremumTools::GetLocalMinDistances(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           VekCurve* curve1, const VekCrvLimits& limits1, VekCurve* curve2,
                                           const VekCrvLimits& limits2, Reals& distances, Reals& params1,
                                           Reals& params2, VekRawCollint&) {
  return Measure(VekDistanceMinMaxCrvCrv::LocalMinima, factory, configuration, curve1, limits1, curve2, limits2,
                 distances, params1, params2);
}

int VekExtremumTools::GetLocalMaxDistances(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           VekCurve* curve1, const VekCrvLimits& limits1, VekCurve* curve2,
                                           const VekCrvLimits& limits2, Reals& distances, Reals& params1,
                                           Reals& params2, VekRawCollint&) {
  return Measure(VekDistanceMinMaxCrvCrv::LocalMaxima, factory, configuration, curve1, limits1, curve2, limits2,
                 distances, params1, params2);
}

int VekExtremumTools::GetLocalExtremumDistances(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                VekCurve* curve1, const VekCrvLimits& limits1, VekCurve* curve2,
                                                const VekCrvLimits& limits2, Reals& distances, Reals& params1,
                                                Reals& params2, VekRawCollint&) {
  return Measure(VekDistanceMinMaxCrvCrv::LocalExtrema, factory, configuration, curve1, limits1, curve2, limits2,
                 distances, params1, params2);
}
