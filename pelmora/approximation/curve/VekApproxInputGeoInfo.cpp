/*
 * Holds the input of a curve approximation in one of three forms, a curve, functions or an
 * element, and turns it into what the approximation works with. An empty functions_ marks a curve;
 * an element is turned into two coordinate functions, so that it takes the same path as functions
 * on a support. Whether support_ is set decides between a result in u and v and one in space.
 * IsComplete should hold before CreateFunction or CreateCutting is called, as both dereference the
 * input unchecked.
 */
#include "VekApproxInputGeoInfo.h"

#include <algorithm>

#include "VekFrFApprox2DCurveOnSupportFunc.h"
#include "VekFrFApproxCutting.h"
#include "VekFrFApproxPure3DCurveFunc.h"
#include "VekFrFApproxPure3DFunc.h"
#include "VekMathFunctionX.h"
#include "VekPCurve.h"
#include "pelmora/civil/VekCivilCoordinate.h"
#include "pelmora/civil/VekCivilCurveEvaluatorImp.h"
#include "pelmora/framework/VekIsGiven.h"

namespace {

// u and v of the functions, on their support.
class FunctionsOnSupport : public VekFrFApprox2DCurveOnSupportFunc {
 public:
  // The base is built first, while plane still owns the object. The move then hands over ownership
  // but leaves the object at its address.
  FunctionsOnSupport(std::unique_ptr<VekFrFApproxFunctionX> plane, const VekSurface& support, bool toleranceIn3D)
      : VekFrFApprox2DCurveOnSupportFunc(*plane, support, toleranceIn3D), plane_(std::move(plane)) {}

 private:
  std::unique_ptr<VekFrFApproxFunctionX> plane_;
};

}  // namespace

VekApproxInputGeoInfo::VekApproxInputGeoInfo(const VekCurve* curve, const VekCrvLimits& limits, bool inSpace)
    : curve_(curve), limits_(limits), domain_(limits.GetLowParam(), limits.GetHighParam()) {
  // A p-curve keeps its surface as support unless the result is wanted in space; support_ then
  // stays null and it is treated like any other curve.
  if (!inSpace && VekIsGiven(curve) && curve->IsATypeOf(VekPCurve::kType))
    support_ = static_cast<const VekPCurve*>(curve)->GetSurface();
}

VekApproxInputGeoInfo::VekApproxInputGeoInfo(std::vector<const VekMathFunctionX*> functions,
                                             const VekMathInterval& interval, VekSurface* support)
    : functions_(std::move(functions)), domain_(interval), support_(support) {}

VekApproxInputGeoInfo::VekApproxInputGeoInfo(const VekCivilCurveEvaluatorImp* element, const VekMathInterval& interval,
                                             VekSurface* support)
    : functions_(2, nullptr), element_(element), domain_(interval), support_(support) {
  // Without an element or its evaluator both entries stay null, which IsComplete reports.
  const VekBasis2DCurveEvaluator* const curve = element ? element->GetEvaluatorImp() : nullptr;
  for (int i = 0; i < 2 && curve; ++i) {
    owned_.push_back(std::make_unique<VekCivilCoordinate>(*curve, i));
    functions_[i] = owned_.back().get();
  }
}

VekApproxInputGeoInfo::~VekApproxInputGeoInfo() = default;

bool VekApproxInputGeoInfo::IsComplete() const {
  if (functions_.empty()) return VekIsGiven(curve_) && !limits_.IsEmpty();
  // Three functions do without a support, while two are u and v and mean nothing without one.
  return std::find(functions_.begin(), functions_.end(), nullptr) == functions_.end() &&
         (functions_.size() == 3 || VekIsGiven(support_));
}

std::unique_ptr<VekFrFApproxFunctionX> VekApproxInputGeoInfo::CreateFunction(bool toleranceIn3D) const {
  if (curve_ && !support_) return std::make_unique<VekFrFApproxPure3DCurveFunc>(*curve_);
  // The cast holds because the constructor gives a curve a support only after checking that it is
  // a p-curve.
  if (curve_)
    return std::make_unique<VekFrFApprox2DCurveOnSupportFunc>(static_cast<const VekPCurve&>(*curve_), toleranceIn3D);
  auto functions = std::make_unique<VekFrFApproxPure3DFunc>(functions_);
  if (!support_) return functions;
  return std::make_unique<FunctionsOnSupport>(std::move(functions), *support_, toleranceIn3D);
}

VekFrFApproxCutting VekApproxInputGeoInfo::CreateCutting(const VekTolerance& tolerance) const {
  if (curve_) return VekFrFApproxCutting::BuildCuttingFromCurve(*curve_, domain_.GetMin(), domain_.GetMax(), tolerance);
  return VekFrFApproxCutting::BuildCuttingFromFunctions(functions_, tolerance);
}
