/*
 * Measures the least, greatest or local extreme distances from a point to a curve or NURBS form,
 * or between two curves. The public methods only choose a mode and pass their arguments on; the
 * argument types then select one of three Measure overloads. Measure empties the result lists,
 * tests its arguments, runs a distance operator, on copies where curves are involved, and returns
 * S_OK, E_INVALIDARG or E_FAIL. Nothing is kept between calls, and the lists are to be read only
 * after S_OK.
 */
#include "pelmora/analysis/VekExtremumTools.h"

#include "VekCloneManager.h"
#include "VekCurve.h"
#include "VekFrFNurbsMultiForm.h"
#include "VekGeoFactory.h"
#include "VekGuard.h"
#include "pelmora/distance/VekDistanceMinMaxCrvCrv.h"
#include "pelmora/distance/VekDistanceMinMaxPtCrv.h"

namespace {

using Reals = VekRawColldouble;

// A copy of the curve for one call, so that the caller's curve does not change.
class Copy {
 public:
  // The manager must be given the curve before it runs, and can tell the image only afterwards. If
  // there is no image the pointer stays null, so users must test Get before they measure.
  Copy(VekGeoFactory* factory, const VekCurve* curve)
      : factory_(factory), clones_(factory, VekCloneManagerCopy, nullptr) {
    clones_.Add(curve);
    clones_.Run();
    copy_ = static_cast<VekCurve*>(clones_.ReadImage(curve));
  }
  // Each object removes its curve in the destructor, so a second owner of the same curve would
  // remove it twice.
  Copy(const Copy&) = delete;
  Copy& operator=(const Copy&) = delete;
  ~Copy() {
    if (copy_) factory_->Remove(copy_, 1);
  }
  // Lends the curve without giving it away: the pointer is good only while this object lives.
  VekCurve* Get() const { return copy_; }

 private:
  VekGeoFactory* factory_;
  // Members are destroyed after the destructor's body, so the manager still exists while the copy
  // is removed.
  VekCloneManager clones_;
  VekCurve* copy_ = nullptr;
};

// Appends the parameter values to the plain list in their order and deletes the objects that held
// them, so the caller must own these. The source list is 1-based and ends up empty, which leaves
// no dangling pointers and lets it be filled again.
void Move(VekListPtrVekCrvParam& from, Reals& to) {
  for (int i = 1; i <= from.Size(); ++i) {
    to.Append(from[i]->GetParam());
    delete from[i];
  }
  from.RemoveAll();
}

bool IsUsable(VekGeoFactory* factory, const VekSoftwareConfiguration* configuration) {
  // The null test must come first, since the status is asked of the factory itself. Only a status
  // of 0 is accepted.
  return factory && factory->GetStatus() == 0 && configuration;
}

// The results exist only after the operator has run. A null for kinds means that the caller does
// not want the types, as with the global minimum and maximum.
void Run(VekDistanceMinMaxPtCrv& op, Reals& distances, Reals& params, VekRawCollint* kinds) {
  op.Run();
  op.GetDistances(distances);
  op.GetParamValues(params);
  if (kinds) op.GetExtremumTypes(*kinds);
}

int Measure(unsigned mode, VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
            const VekCurve* curve, const VekCrvLimits& limits, Reals& distances, Reals& params,
            VekRawCollint* kinds = nullptr) {
  // The lists are emptied before the arguments are tested, so that even a refused call leaves no
  // results of an earlier one behind.
  distances.RemoveAll(), params.RemoveAll();
  if (kinds) kinds->RemoveAll();
  if (!IsUsable(factory, configuration) || !curve) return E_INVALIDARG;
  // The operator gets this copy and not the caller's curve. It is removed on every way out of the
  // function, including a failed measurement.
  const Copy copy(factory, curve);
  if (!copy.Get()) return E_FAIL;
  // The operator lives inside the lambda, so it is gone before the copy it works on is removed. A
  // throw from any step in here becomes E_FAIL, possibly with some of the lists already filled.
  const bool isDone = VekTry([&] {
    VekDistanceMinMaxPtCrv op(factory, configuration, point, copy.Get(), limits, mode);
    Run(op, distances, params, kinds);
  });
  return isDone ? S_OK : E_FAIL;
}

// Same steps for a multi-form, but the operator gets the caller's object directly, without a copy,
// and there are no limits to pass.
int Measure(unsigned mode, VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
            const VekFrFNurbsMultiForm* multiForm, Reals& distances, Reals& params, VekRawCollint* kinds = nullptr) {
  distances.RemoveAll(), params.RemoveAll();
  if (kinds) kinds->RemoveAll();
  if (!IsUsable(factory, configuration) || !multiForm) return E_INVALIDARG;
  const bool isDone = VekTry([&] {
    VekDistanceMinMaxPtCrv op(factory, configuration, point, multiForm, mode);
    Run(op, distances, params, kinds);
  });
  return isDone ? S_OK : E_FAIL;
}

int Measure(unsigned mode, VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve1,
            const VekCrvLimits& limits1, VekCurve* curve2, const VekCrvLimits& limits2, Reals& distances,
            Reals& params1, Reals& params2) {
  for (Reals* list : {&distances, &params1, &params2}) list->RemoveAll();
  if (!IsUsable(factory, configuration) || !curve1 || !curve2) return E_INVALIDARG;
  // Each curve gets a copy of its own, even when both arguments are the same curve. If only one
  // copy succeeds, its destructor still removes it on the early return.
  const Copy first(factory, curve1), second(factory, curve2);
  if (!first.Get() || !second.Get()) return E_FAIL;
  const bool isDone = VekTry([&] {
    VekDistanceMinMaxCrvCrv op(factory, configuration, first.Get(), limits1, second.Get(), limits2, mode);
    op.Run();
    op.GetDistances(distances);
    // One list serves both curves in turn. This works because Move empties it after the first, so
    // the values of the first curve cannot turn up among those of the second.
    VekListPtrVekCrvParam params;
    op.GetParamsOnFirst(params);
    Move(params, params1);
    op.GetParamsOnSecond(params);
    Move(params, params2);
  });
  return isDone ? S_OK : E_FAIL;
}

}  // namespace

// --- From a point

int VekExtremumTools::GetMinDistance(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                     const VekMathPoint& point, VekCurve* curve, const VekCrvLimits& limits,
                                     Reals& distances, Reals& params) {
  // No list for the types is passed, so the default null applies and Measure does not ask for
  // them.
  return Measure(VekDistanceMinMaxPtCrv::GlobalMinimum, factory, configuration, point, curve, limits, distances,
                 params);
}

int VekExtremumTools::GetMinDistance(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                     const VekMathPoint& point, VekFrFNurbsMultiForm* multiForm, Reals& distances,
                                     Reals& params) {
  // The multi-form in place of a curve and limits leads to the overload that makes no copy.
  return Measure(VekDistanceMinMaxPtCrv::GlobalMinimum, factory, configuration, point, multiForm, distances, params);
}

int VekExtremumTools::GetMaxDistance(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                     const VekMathPoint& point, VekCurve* curve, const VekCrvLimits& limits,
                                     Reals& distances, Reals& params) {
  // Differs from the minimum only in the mode, so the same rules for arguments, lists and return
  // codes hold.
  return Measure(VekDistanceMinMaxPtCrv::GlobalMaximum, factory, configuration, point, curve, limits, distances,
                 params);
}

int VekExtremumTools::GetMaxDistance(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                     const VekMathPoint& point, VekFrFNurbsMultiForm* multiForm, Reals& distances,
                                     Reals& params) {
  return Measure(VekDistanceMinMaxPtCrv::GlobalMaximum, factory, configuration, point, multiForm, distances, params);
}

int VekExtremumTools::GetLocalMinDistances(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekMathPoint& point, VekCurve* curve, const VekCrvLimits& limits,
                                           Reals& distances, Reals& params, VekRawCollint& kinds) {
  // Local searches can give several results, so the types are asked for as well, and their list is
  // emptied along with the other two.
  return Measure(VekDistanceMinMaxPtCrv::LocalMinima, factory, configuration, point, curve, limits, distances, params,
                 &kinds);
}

int VekExtremumTools::GetLocalMinDistances(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekMathPoint& point, VekFrFNurbsMultiForm* multiForm, Reals& distances,
                                           Reals& params, VekRawCollint& kinds) {
  // The address of kinds is never null, so the types are read whenever the operator has run
  // without a throw.
  return Measure(VekDistanceMinMaxPtCrv::LocalMinima, factory, configuration, point, multiForm, distances, params,
                 &kinds);
}

int VekExtremumTools::GetLocalMaxDistances(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekMathPoint& point, VekCurve* curve, const VekCrvLimits& limits,
                                           Reals& distances, Reals& params, VekRawCollint& kinds) {
  // Only the part of the curve inside the limits is handed to the search, through the limits
  // argument and not by trimming the copy.
  return Measure(VekDistanceMinMaxPtCrv::LocalMaxima, factory, configuration, point, curve, limits, distances, params,
                 &kinds);
}

int VekExtremumTools::GetLocalMaxDistances(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekMathPoint& point, VekFrFNurbsMultiForm* multiForm, Reals& distances,
                                           Reals& params, VekRawCollint& kinds) {
  return Measure(VekDistanceMinMaxPtCrv::LocalMaxima, factory, configuration, point, multiForm, distances, params,
                 &kinds);
}

int VekExtremumTools::GetLocalExtremumDistances(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                const VekMathPoint& point, VekCurve* curve, const VekCrvLimits& limits,
                                                Reals& distances, Reals& params, VekRawCollint& kinds) {
  // This mode is not confined to minima or maxima, so callers need the types to tell the results
  // apart.
  return Measure(VekDistanceMinMaxPtCrv::LocalExtrema, factory, configuration, point, curve, limits, distances, params,
                 &kinds);
}

int VekExtremumTools::GetLocalExtremumDistances(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                const VekMathPoint& point, VekFrFNurbsMultiForm* multiForm,
                                                Reals& distances, Reals& params, VekRawCollint& kinds) {
  return Measure(VekDistanceMinMaxPtCrv::LocalExtrema, factory, configuration, point, multiForm, distances, params,
                 &kinds);
}

// --- Between two curves

int VekExtremumTools::GetMinDistance(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve1,
                                     const VekCrvLimits& limits1, VekCurve* curve2, const VekCrvLimits& limits2,
                                     Reals& distances, Reals& params1, Reals& params2) {
  // The mode comes from the curve-to-curve operator here, not from the point-to-curve one; the two
  // sets of constants must not be mixed. params1 belongs to curve1 and params2 to curve2.
  return Measure(VekDistanceMinMaxCrvCrv::GlobalMinimum, factory, configuration, curve1, limits1, curve2, limits2,
                 distances, params1, params2);
}

int VekExtremumTools::GetMaxDistance(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve1,
                                     const VekCrvLimits& limits1, VekCurve* curve2, const VekCrvLimits& limits2,
                                     Reals& distances, Reals& params1, Reals& params2) {
  // Swapping the curves requires swapping their limits and parameter lists too, since they are
  // matched by position alone.
  return Measure(VekDistanceMinMaxCrvCrv::GlobalMaximum, factory, configuration, curve1, limits1, curve2, limits2,
                 distances, params1, params2);
}

int VekExtremumTools::GetLocalMinDistances(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           VekCurve* curve1, const VekCrvLimits& limits1, VekCurve* curve2,
                                           const VekCrvLimits& limits2, Reals& distances, Reals& params1,
                                           Reals& params2, VekRawCollint&) {
  // Both curves are copied for the call, so the pointers being non-const does not mean that the
  // caller's curves are changed.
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
  // All three result lists are emptied first and filled only by a successful search, so a refused
  // call returns E_INVALIDARG with all of them empty.
  return Measure(VekDistanceMinMaxCrvCrv::LocalExtrema, factory, configuration, curve1, limits1, curve2, limits2,
                 distances, params1, params2);
}
