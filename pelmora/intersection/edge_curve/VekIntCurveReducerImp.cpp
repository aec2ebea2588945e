/*
 * Cuts an intersection curve that lies on two p-splines down to the arcs that given parameter
 * intervals need, with one new intersection curve for each unbroken run of such arcs. RunOperator
 * checks the input with IsSound, SelectArcs gathers the needed arcs of the reference p-spline into
 * rows, and MakeCurve builds the parts of both p-splines for one row. The input has to be set
 * before the run, and the getters give its results afterwards. When a run returns, it has made a
 * curve for every row or holds none. If no arc can be dropped, it makes nothing and says so in
 * keepsAllArcs_.
 */
#include "VekIntCurveReducerImp.h"

#include <algorithm>

#include "VekCrvLimits.h"
#include "VekFactoryTools.h"
#include "VekGeoFactoryProtected.h"
#include "VekInputError.h"
#include "VekIntCurve.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathVector2D.h"
#include "VekPSpline.h"
#include "VekTolerance.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeoTools.h"

VekIntCurveReducer* VekCreateIntCurveReducer(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                             const VekIntCurve* curve, int n, const VekMathInterval* intervals,
                                             VekSkillValue skill) {
  return VekFinishOperator(new VekIntCurveReducerImp(factory, configuration, curve, n, intervals), skill);
}

VekIntCurveReducer::VekIntCurveReducer(VekGeoFactory* factory) : VekGeoOperator(factory) {}

VEK_CLASS_RECORD(VekIntCurveReducer, VekGeoOperator)

VekIntCurveReducerImp::VekIntCurveReducerImp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                             const VekIntCurve* curve, int n, const VekMathInterval* intervals)
    : VekTimedOperator(configuration, factory) {
  SetIntCurve(curve), SetIntervals(n, intervals);
}

VekIntCurveReducerImp::~VekIntCurveReducerImp() {
  // Members are destroyed after this body, so without this line the curve would still be held
  // while the scale manager is deleted.
  curve_ = nullptr;
  VekGeoQBRScaleManager::DeleteScaleManager(this);
}

void VekIntCurveReducerImp::SetIntCurve(const VekIntCurve* curve) { curve_ = VekGivenOrNull(curve); }

// Copies the intervals, so the caller's array may go away afterwards. A null array or a count of 0
// or less leaves the list empty, which IsSound refuses.
void VekIntCurveReducerImp::SetIntervals(int n, const VekMathInterval* intervals) {
  intervals_.clear();
  if (intervals && n > 0) intervals_.assign(intervals, intervals + n);
}

void VekIntCurveReducerImp::GetIntCurves(VekListPtr<VekIntCurve>& curves) {
  for (VekIntCurve* curve : curves_) curves.Append(curve);
}

// Looks for the made curve whose limits cover the interval, give or take epsilon at both ends.
// Several intervals can share a curve: with nodes at 0, 10, 20 and 30, the intervals [2, 4] and
// [12, 14] need two adjacent arcs, which become one curve from 0 to 20, returned for index 0 and
// for index 1.
VekIntCurve* VekIntCurveReducerImp::GetIntCurve(int interval) {
  if (interval < 0 || interval >= static_cast<int>(intervals_.size()) || !GetFactory()) return nullptr;
  const VekMathInterval& wanted = intervals_[static_cast<size_t>(interval)];
  const double epsilon = GetModelTolerance().Epsg();
  for (VekIntCurve* curve : curves_) {
    const VekCrvLimits limits = curve->GetLimits();
    if (wanted.Length() > 0 && limits.GetLowParam() <= wanted.GetMin() + epsilon &&
        limits.GetHighParam() >= wanted.GetMax() - epsilon)
      return curve;
  }
  return nullptr;
}

// The intervals must lie inside the present limits without any tolerance: for limits [0, 30], an
// interval [-0.001, 5] makes the whole input unsound, even if the other intervals are good.
bool VekIntCurveReducerImp::IsSound() const {
  if (!GetFactory() || !curve_ || intervals_.empty() || curve_->GetNumberOfCurves() != 2) return false;
  const VekCrvLimits limits = curve_->GetLimits();
  const VekMathInterval whole(limits.GetLowParam(), limits.GetHighParam());
  const auto hasLength = [&](const VekMathInterval& part) {  // also where parameters are much shorter than the curve
    return part.Length() > 0 &&
           !VekGeoTools::VekGetConfusion(GetFactory(), configuration_.Get(), curve_->CreateParam(part.GetMin()),
                                         curve_->CreateParam(part.GetMax()), curve_, GetFactory()->GetResolution(), 0);
  };
  return hasLength(whole) && std::ranges::all_of(intervals_, [&](const VekMathInterval& one) {
           return one.GetMin() >= whole.GetMin() && one.GetMax() <= whole.GetMax() && hasLength(one);
         });
}

int VekIntCurveReducerImp::RunOperator() {
  curves_.clear();
  keepsAllArcs_ = false;
  if (!IsSound()) return 0;
  const VekCurve *const first = curve_->GetRefCurve(), *const second = curve_->GetNextCurve(first);
  // The static_casts below rest on this test of the types.
  if (!first->IsATypeOf(VekPSpline::kType) || !second->IsATypeOf(VekPSpline::kType)) return 0;
  const auto &reference = static_cast<const VekPSpline&>(*first), &other = static_cast<const VekPSpline&>(*second);
  const std::vector<Row> rows = SelectArcs(reference);
  // Returns 0 like a failure does; the flag lets CheckOutput tell the two apart.
  if (keepsAllArcs_) return 0;
  for (const Row& row : rows) {
    VekIntCurve* made = nullptr;
    try {
      made = MakeCurve(reference, other, row);
    } catch (VekInputError::ThrowSmartPtr& error) {  // data that give no curve; reported below
      if (VekEndsTheRun(error.Get())) throw;
    }
    if (!made) {  // a part of the answer would pass for all of it
      // The factory owns the curves made so far, so they have to be removed there; clearing the
      // list alone would leave them behind in it.
      for (VekIntCurve* curve : curves_) GetFactory()->Remove(curve);
      curves_.clear();
      return 0;
    }
    curves_.push_back(made);
  }
  return !curves_.empty();
}

std::vector<VekIntCurveReducerImp::Row> VekIntCurveReducerImp::SelectArcs(const VekPSpline& reference) {
  const VekCrvLimits limits = curve_->GetMaxLimits();  // a trimmed curve has arcs that nobody needs
  std::vector<Row> rows;
  bool isBefore = false;
  keepsAllArcs_ = true;
  for (int i = 0; i + 1 < reference.GetNumberOfPoints(); ++i) {
    // GetOneParam counts nodes from 1 and i counts arcs from 0, so arc i runs from node i + 1 to
    // node i + 2.
    const double start = reference.GetOneParam(i + 1), end = reference.GetOneParam(i + 2);
    if (end <= limits.GetLowParam() || start >= limits.GetHighParam()) continue;
    // Strict comparisons leave out an arc that merely touches an interval: with nodes at 0, 10, 20
    // and 30, the interval [10, 20] keeps just the middle arc.
    const bool isKept = std::ranges::any_of(
        intervals_, [&](const VekMathInterval& one) { return one.GetMin() < end && start < one.GetMax(); });
    // A kept arc right after another one extends the open row, otherwise it starts a new one.
    // Keeping arcs 0, 1 and 3 gives the rows {0, 2} and {3, 4}.
    if (isKept && isBefore)
      rows.back().last = i + 1;
    else if (isKept)
      rows.push_back({i, i + 1});
    isBefore = isKept;
    keepsAllArcs_ &= isKept;
  }
  return rows;
}

namespace {

// A new p-curve through the nodes from `first` to `last`, counted from 0.
VekPSpline* MakePart(VekGeoFactory* factory, const VekPSpline& whole, int first, int last) {
  // The old parameters are copied with the nodes, so a parameter of the whole p-spline still fits
  // the part. MakeCurve depends on this for its limits.
  VekMathSetOfPointsND params(1), points(2), tangents(2), bends(2);
  for (int i = first + 1; i <= last + 1; ++i) {
    VekSurParam p;
    VekMathVector2D d1, d2;
    whole.GetOnePoint(i, p), whole.GetOneTangent(i, d1), whole.GetOneSecondDeriv(i, d2);
    const double param = whole.GetOneParam(i), point[2] = {p.GetParamU(), p.GetParamV()};
    const double tangent[2] = {d1[0], d1[1]}, bend[2] = {d2[0], d2[1]};
    params.AddPoint(&param), points.AddPoint(point), tangents.AddPoint(tangent), bends.AddPoint(bend);
  }
  return factory->CreatePSpline(params, points, tangents, bends, 0, 1, whole.GetSurface());
}

}  // namespace

VekIntCurve* VekIntCurveReducerImp::MakeCurve(const VekPSpline& reference, const VekPSpline& other,
                                              const Row& row) const {
  VekGeoFactory* const factory = GetFactory();
  const double epsilon = factory->GetToleranceObject().Epsg();
  const VekCrvLimits whole = curve_->GetMaxLimits();
  // An arc is kept whole even where the curve is trimmed inside it, so the limits are cut back:
  // for the row {0, 2} over nodes 0, 10 and 20 and a curve that begins at 3, they are [3, 20].
  const double ends[2] = {std::max(reference.GetOneParam(row.first + 1), whole.GetLowParam()),
                          std::min(reference.GetOneParam(row.last + 1), whole.GetHighParam())};
  // The nodes of the other p-curve around the same stretch.
  double low = 1e300, high = -1e300;
  for (const double end : ends) {
    VekCrvParam there;
    if (curve_->GetEquivalentParam(reference.CreateParam(end), &reference, &other, there)) return nullptr;
    // The other p-spline may run the opposite way, so the first end need not give the lower
    // parameter.
    low = std::min(low, there.GetParam()), high = std::max(high, there.GetParam());
  }
  // Moves both ends inward while the next node still encloses the stretch within epsilon, and
  // keeps at least one arc. With nodes at 0, 5, 10, 15 and 20, low 6 and high 14, first stops at 1
  // and last at 3, so the part runs from 5 to 15.
  int first = 0, last = other.GetNumberOfPoints() - 1;
  while (first + 1 < last && other.GetOneParam(first + 2) <= low + epsilon) ++first;
  while (last - 1 > first && other.GetOneParam(last) >= high - epsilon) --last;
  VekPSpline* const parts[2] = {MakePart(factory, reference, row.first, row.last),
                                MakePart(factory, other, first, last)};
  VekIntCurve* made = nullptr;
  if (parts[0] && parts[1])
    made = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateIntCurve(
        *curve_, parts[0], parts[1], VekCrvLimits(ends[0], ends[1], parts[0]->GetParamReference()));
  // Without a curve to use them, the parts would stay in the factory.
  if (!made)
    for (VekPSpline* part : parts) factory->Remove(part);
  return made;
}
