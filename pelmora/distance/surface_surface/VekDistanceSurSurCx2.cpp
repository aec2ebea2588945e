/*
 * Finds the nearest or farthest places between two surfaces, or between a surface and a plane. A
 * run narrows the limits to what has to be searched, then tries special cases, a search from a
 * centre, and at last strips or the whole range. Candidates are pairs of places, refined by
 * descent over variables_, which must have been rebuilt from searched_ beforehand. Pairs that
 * stand for the same place are merged, and the rest are stored in places_ and solutions_ under
 * equal indices. Cursors then step through the results, and a change of the input discards them.
 */
#include "VekDistanceSurSurCx2.h"

#include <algorithm>
#include <cmath>

#include "VekCartesianPoint.h"
#include "VekCreasedDescent.h"
#include "VekEquallyNear.h"
#include "VekFactoryTools.h"
#include "VekFarthestFromTurn.h"
#include "VekGeoFactory.h"
#include "VekHoldsBetween.h"
#include "VekKeepOneOfEach.h"
#include "VekLocked.h"
#include "VekMathAxis.h"
#include "VekMathBox.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekOffsetSurface.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekPointOnSurface.h"
#include "VekRestore.h"
#include "VekSearchedPart.h"
#include "VekTolerance.h"
#include "pelmora/distance/VekEquationDistanceSurPln.h"
#include "pelmora/distance/VekEquationDistanceSurSur.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/framework/VekRequireFinite.h"

namespace {

// A function f(x, y) as one of a row of variables. Borrows it.
class OfTwoVariables : public VekMathFunctionRN {
 public:
  // Keeps a reference only, so the function must outlive this object and its duplicates.
  explicit OfTwoVariables(const VekMathFunctionXY& function) : VekMathFunctionRN(2), function_(function) {}
  const char* IsA() const override { return "VekDistanceSurSurCx2::OfTwoVariables"; }
  bool IsOption(int options) const override { return function_.IsOption(options); }
  VekMathFunctionRN* Duplicate() const override { return new OfTwoVariables(*this); }
  using VekMathFunctionRN::Eval;
  double Eval(const double* x) const override { return function_.Eval(x[0], x[1]); }
  void Eval(const double* x, int options, double* f, double* gradient, double* hessian) const override {
    double slopes[2], bends[3];
    function_.Eval(x[0], x[1], options, f, &slopes[0], &slopes[1], &bends[0], &bends[1], &bends[2]);
    // The local arrays hold values only for the orders asked for, so each is copied out only when
    // its option is set.
    if (options & VekEvalFirst) std::copy_n(slopes, 2, gradient);
    // Spreads three second derivatives over a symmetric 2 by 2 matrix: i = 0, 1, 2, 3 reads bends
    // 0, 1, 1, 2, so the mixed one appears twice.
    for (int i = 0; i < 4 && (options & VekEvalSecond); ++i) hessian[i] = bends[i / 2 + i % 2];
  }

 private:
  const VekMathFunctionXY& function_;
};

}  // namespace

VekDistanceSurSurCx2::VekDistanceSurSurCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekSurface* first, const VekSurface* second, VekDistanceType type)
    : VekTimedOperator(configuration, factory), type_(type) {
  Forget();
  if (!first || !second) {
    VekOzmnull();
    return;
  }
  const auto isPlane = [](const VekSurface* surface) { return surface->GetBasicSurface()->IsATypeOf(VekPlane::kType); };
  // The run looks for a plane on the second side only, so a plane given first changes places with
  // a surface that is none. Results are asked for by surface, not by position, and do not suffer
  // from the swap.
  if (isPlane(first) && !isPlane(second)) std::swap(first, second);
  VekDistanceSurSurCx2::SetSurfaces(first, second);
}

VekDistanceSurSurCx2::VekDistanceSurSurCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekSurface* surface, const VekMathPlane& plane, VekDistanceType type)
    : VekTimedOperator(configuration, factory), type_(type) {
  Forget();
  if (!factory || !surface) {
    VekOzmnull();
    return;
  }
  VekDistanceSurSurCx2::SetSurfaces(surface, factory->CreatePlane(plane));
  // Set only after SetSurfaces, which calls RemoveOwnPlane while the former second surface is
  // still in place; with the flag already set, that one would be removed.
  ownsPlane_ = true;
}

VekDistanceSurSurCx2::~VekDistanceSurSurCx2() {
  // The curves and the plane are removed through the factory, so this happens while the operator
  // still knows it.
  Forget();
  RemoveOwnPlane();
  VekGeoQBRScaleManager::DeleteScaleManager(this);
}

void VekDistanceSurSurCx2::RemoveOwnPlane() {
  // Clearing the flag afterwards makes a repeated call do nothing; a surface that the caller gave
  // is left alone.
  if (ownsPlane_) GetFactory()->Remove(const_cast<VekSurface*>(surfaces_[1]));
  ownsPlane_ = false;
}

void VekDistanceSurSurCx2::ForgetCurves() {
  // A curve belongs to the operator until GetPCurve hands it out. Taken ones are the caller's and
  // must survive both a new run and the destructor.
  for (const CurveSolution& curve : curves_)
    for (int s = 0; s < 2; ++s)
      if (curve.on[s] && !curve.isTaken[s]) GetFactory()->Remove(curve.on[s]);
  curves_.clear();
}

void VekDistanceSurSurCx2::Forget() {
  ForgetCurves();
  solutions_.clear(), places_.clear();
  point_ = curve_ = Cursor();
  // A huge start lets the first solution set the value through std::min. Without solutions it
  // stays huge, and GetAbsoluteMinDistance returns its root.
  bestSquare_ = VekMathInfinite * GetModelTolerance().SquareScale();
}

// --- Options

void VekDistanceSurSurCx2::SetDistanceType(VekDistanceType type) {
  // Places found for one type do not answer another, so the next results need a new run.
  Forget();
  type_ = type;
}

void VekDistanceSurSurCx2::SetLimits(const VekSurface* surface, const VekSurLimits& limits) {
  // A surface other than the first counts as the second; unlike GetSide, this does not tell a
  // foreign one apart.
  const int s = surface == surfaces_[0] ? 0 : 1;
  // Limits are bound to a parametrisation. The check precedes Forget, so it meets the earlier
  // results still in place.
  if (limits.GetReference() && VekIsGiven(surfaces_[s]) && limits.GetReference() != surfaces_[s]->GetParamReference())
    VekRaiseInput(VekGeoOpeInputError::IncompatibleArgument, "VekSurLimits", "VekSurface");
  Forget();
  limits_[s] = limits;
}

void VekDistanceSurSurCx2::SetSurfaces(const VekSurface* first, const VekSurface* second) {
  Forget();
  // A null argument leaves its side unchanged, with its limits. A given surface brings its own
  // limits, which replace those set by SetLimits, so limits have to be set after the surfaces.
  const VekSurface* const given[2] = {VekGivenOrNull(first), VekGivenOrNull(second)};
  // RemoveOwnPlane reads surfaces_[1], so it must run before the loop overwrites that pointer.
  // Giving the same plane again keeps it alive.
  if (given[1] && given[1] != surfaces_[1]) RemoveOwnPlane();
  for (int s = 0; s < 2; ++s)
    if (given[s]) surfaces_[s] = given[s], limits_[s] = given[s]->GetLimits();
}

// Kept as a square, so that it can be compared with other squares without a root; the sign of the
// distance is lost.
void VekDistanceSurSurCx2::SetMaxDistance(double distance) { hasBound_ = true, squareBound_ = distance * distance; }

// --- Results

bool VekDistanceSurSurCx2::Cursor::Next(size_t count) {
  // The position stops at the count: with two results it goes from 0 to 1 to 2 and stays there,
  // and further calls return false. A fresh cursor keeps its position for one call.
  if (!isFresh) at = std::min(at + 1, static_cast<int>(count));
  isFresh = false;
  return size_t(at) < count;
}

const VekDistanceSurSurCx2::Solution& VekDistanceSurSurCx2::GetCurrent(const char* method) const {
  // Holds before the first result and behind the last one alike. The method name is passed on so
  // that the error can tell which getter was used too early.
  if (point_.at < 0 || size_t(point_.at) >= solutions_.size())
    VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "NextPoint", method);
  return solutions_[size_t(point_.at)];
}

VekDistanceSurSurCx2::CurveSolution& VekDistanceSurSurCx2::GetCurrentCurve(const char* method) {
  if (curve_.at < 0 || size_t(curve_.at) >= curves_.size())
    VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "NextCurve", method);
  return curves_[size_t(curve_.at)];
}

int VekDistanceSurSurCx2::GetSide(const VekSurface* surface) const {
  // If both sides are the same surface, the first one answers. A foreign surface gives -1, which
  // the point getters turn into null.
  return surface == surfaces_[0] ? 0 : surface == surfaces_[1] ? 1 : -1;
}

double VekDistanceSurSurCx2::GetDistance() { return std::sqrt(GetCurrent("GetDistance").squareDistance); }
double VekDistanceSurSurCx2::GetAbsoluteMinDistance() { return std::sqrt(bestSquare_); }

double VekDistanceSurSurCx2::GetCurveDistance() {
  // Called only for its check that there is a current curve.
  GetCurrentCurve("GetCurveDistance");
  return 0;  // there are curves only where the surfaces meet
}

VekPointOnSurface* VekDistanceSurSurCx2::GetPointOnSurface(const VekSurface* surface) {
  if (!GetFactory()) {
    VekOzmnull();
    return nullptr;
  }
  // Comes before the side is looked up, so a missing NextPoint is reported even for a foreign
  // surface.
  const Solution& solution = GetCurrent("GetPointOnSurface");
  const int side = GetSide(surface);
  return side < 0 ? nullptr
                  : GetFactory()->CreatePointOnSurface(solution.on[side], const_cast<VekSurface*>(surfaces_[side]));
}

VekCartesianPoint* VekDistanceSurSurCx2::GetCartesianPoint(const VekSurface* surface) {
  if (!GetFactory() || !VekIsGiven(surfaces_[0]) || !VekIsGiven(surfaces_[1])) {
    VekOzmnull();
    return nullptr;
  }
  const Solution& solution = GetCurrent("GetCartesianPoint");
  const int side = GetSide(surface);
  return side < 0 ? nullptr : GetFactory()->CreateCartesianPoint(surfaces_[side]->EvalPoint(solution.on[side]));
}

VekPCurve* VekDistanceSurSurCx2::GetPCurve(const VekSurface* surface) {
  CurveSolution& curve = GetCurrentCurve("GetPCurve");
  const int side = surface == surfaces_[0] ? 0 : 1;
  // From here on ForgetCurves leaves the curve alone, and the caller has to remove it. Asking
  // again returns the same pointer, not a copy.
  curve.isTaken[side] = true;
  return curve.on[side];
}

// --- The run

int VekDistanceSurSurCx2::RunOperator() {
  // Also drops the old results when the input turns out to be unusable, so an early return leaves
  // an operator without solutions.
  Forget();
  if (!GetFactory() || !VekIsGiven(surfaces_[0]) || !VekIsGiven(surfaces_[1])) {
    VekOzmnull();
    return 0;
  }
  VekRequireFinite(*this, "VekSurLimits", limits_[0], limits_[1]);
  if (limits_[0].IsEmpty() || limits_[1].IsEmpty() || IsBeyondOffset()) return 0;
  // The search overwrites limits_ with narrower ones. The caller's limits are held here until the
  // run is left, also by an exception, so that a second run does not start from the narrowed ones.
  const VekRestore given1(limits_[0]), given2(limits_[1]);
  for (int s = 0; s < 2; ++s)  // what is endless is farthest where the model ends
    limits_[s] =
        WantsLeast() ? VekGetSearchedPart(*surfaces_[s], limits_[s]) : VekGetPartInModel(*surfaces_[s], limits_[s]);
  std::copy_n(limits_, 2, searched_);
  // For least distances each side is cut to what faces the box of the other. The second side
  // already profits from the narrowed first one. Farthest places may lie on averted parts, so
  // nothing is cut for them.
  for (int s = 0; s < 2 && WantsLeast(); ++s) {
    VekMathBox other;
    surfaces_[1 - s]->GetRoughBox(searched_[1 - s], other);
    searched_[s] = VekGetFacingPart(*surfaces_[s], searched_[s], other);
  }
  const VekLocked<const VekSurface> locked[] = {surfaces_[0], surfaces_[1]};
  try {
    if (SearchTwins()) return 0;
    if (const VekPlane* const plane = GetPlane(1)) {
      // Descents read variables_, so the creases must be found for the present searched_ first.
      FindCreases();
      RunPlaneSurface(*plane);
    } else {
      // The strips are derived from limits_, so these take over the narrowed parts before any
      // strip is cut.
      std::copy_n(searched_, 2, limits_);
      const auto getRank = [&](int side) {
        const std::optional<BallView> view = GetBallView(side);
        // A whole ball counts 2 and a far larger one adds 1, so a whole ball of ordinary size (2)
        // goes before a far larger piece (1). No ball counts 0. On a tie the first side leads only
        // if it is a whole ball.
        return !view ? 0 : (view->isWhole ? 2 : 0) + (view->isFarLarger ? 1 : 0);
      };
      const int first = getRank(0) > getRank(1) || (getRank(0) == getRank(1) && GetWholeBall(0)) ? 0 : 1;
      // Each attempt returns whether it settled the matter; the strips are searched only when
      // neither centre served.
      if (!SearchFromCentre(first) && !SearchFromCentre(1 - first)) SearchStrips();
    }
  } catch (...) {
    // Results of an interrupted search would look like complete ones, so they go before the
    // exception is passed on.
    Forget();
    throw;
  }
  return 0;
}

// None for surfaces that do not turn about one axis.
std::vector<VekFacingStrips> VekDistanceSurSurCx2::FindStripsAboutAxis() const {
  const std::optional<VekTurningShape> turns[2] = {VekFindTurn(*surfaces_[0]->GetBasicSurface(), limits_[0]),
                                                   VekFindTurn(*surfaces_[1]->GetBasicSurface(), limits_[1])};
  // Strips need both shapes; an empty result makes SearchStrips try levels or the undivided
  // limits.
  if (!turns[0] || !turns[1]) return {};
  const VekTurningShape shapes[2] = {*turns[0], *turns[1]};
  return VekFindFacingStrips(shapes, !WantsLeast(), GetModelTolerance());
}

// Surfaces that turn about one axis, or run along one direction, are searched only where they face each other.
void VekDistanceSurSurCx2::SearchStrips() {
  const VekSurface* const basic[2] = {surfaces_[0]->GetBasicSurface(), surfaces_[1]->GetBasicSurface()};
  std::vector<VekFacingStrips> strips = FindStripsAboutAxis();
  // Levels are a substitute for least distances only. They are taken if rounded, or if local
  // minima are wanted.
  if (strips.empty() && WantsLeast())
    if (const auto levels = VekFindFacingLevels(basic, limits_, GetModelTolerance());
        levels && (levels->isRounded || type_ == VekLocalMinDist))
      strips.push_back(*levels);
  // The loop below needs at least one strip, so a default one stands in when there is none. It
  // also replaces strips that go across or cover half when a single answer is wanted.
  if (strips.empty() || ((strips[0].isAcross || strips[0].isHalf) && !WantsAll())) strips.assign(1, {});
  if (!WantsAll()) strips.resize(1);
  for (const VekFacingStrips& strip : strips) {
    // Every strip starts again from limits_, not from the strip before, and needs its own creases
    // before Search descends.
    for (const int s : {0, 1}) searched_[s] = VekGetStrip(*basic[s], limits_[s], strip, s);
    FindCreases();
    Search(strip);
  }
  if (!strips[0].isHalf) return;
  // LeadsOn takes its ranges from variables_, so these are rebuilt for the whole limits; the
  // strip's own ends would stop the descent too early.
  std::copy_n(limits_, 2, searched_);
  FindCreases();
  // Runs backwards, so that erasing shifts only entries already seen. Both vectors lose the same
  // index, because they describe the same solution.
  for (size_t i = places_.size(); i-- > 0;)
    if (LeadsOn(strips[0].axis, places_[i]))
      places_.erase(places_.begin() + static_cast<std::ptrdiff_t>(i)),
          solutions_.erase(solutions_.begin() + static_cast<std::ptrdiff_t>(i));
}

// Whether the distance gets greater from there on. Ways lead off the axis wherever the shapes turn to.
bool VekDistanceSurSurCx2::LeadsOn(const VekMathAxis& axis, const VekSurSurPlaces& places) const {
  constexpr double kBeside = 0x1p-10;
  constexpr int kTurns = 16;
  VekSurSurPlaces start = places, beside = places;
  bool isOnAxis = false;
  for (const int s : {0, 1}) {
    const VekMathVector fromOrigin = EvalPoint(s, places.x + 2 * s) - axis.GetOrigin();
    // The length of the cross product with the axis direction is the distance from the axis.
    // Places off the axis keep their profile parameter.
    if ((fromOrigin ^ axis.GetThirdDirection()).Norm() > GetModelTolerance().Resolution()) continue;
    // Picks the parameter that does not turn. For the second surface with its first parameter
    // around, s = 1 and around 0 give 2 + 1 - 0 = 3, and the turning one is 2.
    const auto profile = static_cast<size_t>(2 * s + 1 - VekGetAround(*surfaces_[s]->GetBasicSurface()));
    const std::vector<double>& ends = variables_[profile].stretches;
    const bool isLow = places.x[profile] < 0.5 * (ends.front() + ends.back());
    // Moves 1/1024 of the way towards the end that is farther away, so the step stays inside the
    // range even when the axis lies at one of its ends.
    beside.x[profile] = std::lerp(places.x[profile], isLow ? ends.back() : ends.front(), kBeside);
    isOnAxis = true;
  }
  if (isOnAxis) {
    size_t around[2];
    for (const int s : {0, 1}) around[s] = static_cast<size_t>(2 * s + VekGetAround(*surfaces_[s]->GetBasicSurface()));
    double farthest = 0;
    // On the axis the turning parameter says nothing about the direction to leave in. So 17 by 17
    // combinations are tried, both ends included, and the farthest one starts the descent.
    for (int i = 0; i <= kTurns; ++i)
      for (int k = 0; k <= kTurns; ++k) {
        const int steps[2] = {i, k};
        for (const int s : {0, 1}) {
          const std::vector<double>& turn = variables_[around[s]].stretches;
          beside.x[around[s]] = std::lerp(turn.front(), turn.back(), steps[s] / double{kTurns});
        }
        const double distance = EvalPoint(0, beside.x).DistanceTo(EvalPoint(1, beside.x + 2));
        if (distance > farthest) farthest = distance, start = beside;
      }
  }
  Descend(start, VekMathVector(), nullptr);
  // Small gains up to the tolerance are taken for rounding. The descent worked on a copy, so the
  // caller's places are unchanged.
  return std::sqrt(start.squareDistance) > std::sqrt(places.squareDistance) + GetModelTolerance().Epsg();
}

// Whether one surface is the offset of the other by the greatest distance that counts, or more.
bool VekDistanceSurSurCx2::IsBeyondOffset() const {
  if (!hasBound_ || GetOzmLevel(configuration_.Get(), "VekDistanceSurSurCx2::RunOperator") <
                        VekOzmVersionLevel_DistanceMin_OffsetCase)
    return false;
  for (int s = 0; s < 2; ++s) {
    if (!surfaces_[s]->IsATypeOf(VekOffsetSurface::kType)) continue;
    const auto* offset = static_cast<const VekOffsetSurface*>(surfaces_[s]);
    // Compares pointers, so an equal but separate surface is not recognised.
    if (offset->GetReferenceSurface() != surfaces_[1 - s]) continue;
    // Raised a little so that rounding cannot hide equality: with offset 5 and bound 5 the square
    // comes out just above 25, and the run ends without solutions. Squaring also covers negative
    // offsets.
    const double height = (1 + GetModelTolerance().RelativeEpsilon()) * offset->GetOffset();
    return height * height >= squareBound_;
  }
  return false;
}

const VekPlane* VekDistanceSurSurCx2::GetPlane(int side) const {
  // Asks the basic surface, so a plane counts even when it is wrapped.
  const VekSurface* basic = surfaces_[side]->GetBasicSurface();
  return basic->IsATypeOf(VekPlane::kType) ? static_cast<const VekPlane*>(basic) : nullptr;
}

VekMathPoint VekDistanceSurSurCx2::EvalPoint(int side, const double* uv) const {
  // Pairs of places are rows of four parameters, the first surface's two before the second's.
  // Callers pass x for side 0 and x + 2 for side 1.
  return surfaces_[side]->EvalPoint(surfaces_[side]->CreateParam(uv[0], uv[1]));
}

// With the normal of the plane that the second surface then is, only heights over it count.
VekSurSurNearest VekDistanceSurSurCx2::MakeSearch(const VekMathVector& only) {
  // The search calls back into this operator through a captured pointer and reads searched_ and
  // variables_ as they are now, so it is made anew for each task and used at once.
  VekSurSurNearest search(
      *surfaces_[0]->GetBasicSurface(), searched_[0], *surfaces_[1]->GetBasicSurface(), searched_[1], !WantsLeast(),
      [this, only](VekSurSurPlaces& places, const VekSurSurNearest::Box* box) { Descend(places, only, box); });
  search.CountOnlyAlong(only);
  return search;
}

bool VekDistanceSurSurCx2::FindNearest(double reach, VekSurSurPlaces& nearest) {
  // An answer by way of a ball is final: if it lies beyond the reach, the general search is not
  // tried.
  if (!WantsAll() && FindNearestOfBall(nearest)) return nearest.squareDistance <= reach * reach;
  return FindBest(reach, VekMathVector(), nearest);
}

// The farthest places from a surface that turns all round and is far larger than the other one.
bool VekDistanceSurSurCx2::FindFarthestFromLargeTurn(VekSurSurPlaces& farthest) const {
  if (WantsLeast()) return false;
  const VekSurface* const basic[2] = {surfaces_[0]->GetBasicSurface(), surfaces_[1]->GetBasicSurface()};
  double sizes[2];
  for (const int s : {0, 1}) {
    VekMathBox box;
    double ends[6] = {0, 0, 0, 0, 0, 0};
    basic[s]->GetRoughBox(searched_[s], box);
    if (!box.IsEmpty()) box.GetLimits(ends);
    // The size is the sum of the three extents of the box, for example 10 + 2 + 1 = 13. An empty
    // box counts 0 because the ends start at zero.
    sizes[s] = ends[1] - ends[0] + ends[3] - ends[2] + ends[5] - ends[4];
  }
  const int larger = sizes[0] > sizes[1] ? 0 : 1;
  return sizes[1 - larger] < VekSurSurNearest::kTiny * sizes[larger] &&
         VekFindFarthestFromTurn(
             basic, searched_, larger, [&](VekSurSurPlaces& places) { Descend(places, VekMathVector(), nullptr); },
             farthest);
}

bool VekDistanceSurSurCx2::FindBest(double reach, const VekMathVector& only, VekSurSurPlaces& best) {
  const std::vector<VekSurSurPlaces> found = FindEquallyGood(reach, only, false);
  if (!found.empty()) best = GetFirst(found, only);
  return !found.empty();
}

// Of several places that are equally good, the first one. Where they form a line, as where surfaces meet, any of them
// will do.
VekSurSurPlaces VekDistanceSurSurCx2::GetFirst(const std::vector<VekSurSurPlaces>& found, const VekMathVector& only) {
  // Heights belong to places of the first surface.
  const std::vector<VekCreasedDescent::Variable> ordered(variables_.begin(),
                                                         variables_.begin() + (only.SquareNorm() > 0 ? 2 : 4));
  // An earlier candidate wins only if it is truly another place than found[0]. If both merge into
  // one, the present choice stays, so rounding along a line of equal places does not decide.
  VekSurSurPlaces first = found[0];
  for (size_t i = 1; i < found.size(); ++i)
    if (VekComesFirst(found[i].x, first.x, ordered) && KeepOneOfEach({found[0], found[i]}, only).size() > 1)
      first = found[i];
  return first;
}

// The best places, and others that are as good: those that may come first, or any.
std::vector<VekSurSurPlaces> VekDistanceSurSurCx2::FindEquallyGood(double reach, const VekMathVector& only,
                                                                   bool wantsAny) {
  VekSurSurNearest search = MakeSearch(only);
  VekSurSurPlaces known;
  // The shortcut for large turning surfaces does not know heights, so it is used only without a
  // direction; the search takes over when it finds nothing.
  if (!(only.SquareNorm() == 0 && FindFarthestFromLargeTurn(known)) && !search.FindBest(reach, known)) return {};
  std::vector<VekSurSurPlaces> found{known};
  // One place is enough when the surfaces touch, and where all are wanted FindPlaces collects the
  // others itself.
  if (WantsAll() || known.squareDistance <= GetModelTolerance().SquareEpsg()) return found;
  // Where a line or an area is as good, cells become countless. Each patch may hold such a place.
  constexpr long kMostCells = 3000, kCellsOfPatch = 10;
  long mostCells = kMostCells;
  for (const VekSurface* const surface : surfaces_) {
    int patches[2];
    surface->GetNumberOfPatches(patches[0], patches[1]);
    // Two surfaces with 4 by 5 patches and a single patch get 3000 + 200 + 10 = 3210 cells.
    mostCells += kCellsOfPatch * patches[0] * patches[1];
  }
  const double rounding = VekGetRoundingOfDistances(GetModelTolerance());
  // GetFirst cares only for places that may come before the known one, so the first parameters
  // bound the search. With wantsAny this bound is lifted.
  double lastU = VekGetLastBefore(known.x[0], variables_[0]);
  if (only.SquareNorm() == 0) lastU = std::min(lastU, VekGetLastBefore(known.x[2], variables_[2]));
  if (wantsAny) lastU = HUGE_VAL;
  const std::vector<VekSurSurPlaces> others = search.FindOthers(
      known, std::sqrt(known.squareDistance) + (WantsLeast() ? rounding : -rounding), lastU, mostCells);
  // The known best place stays at index 0, on which GetFirst relies.
  found.insert(found.end(), others.begin(), others.end());
  return found;
}

std::vector<VekSurSurPlaces> VekDistanceSurSurCx2::FindPlaces() {
  const double reach = 4 * GetModelTolerance().ModelSize();
  std::vector<VekSurSurPlaces> found;
  if (VekSurSurPlaces best; WantsLeast() && !WantsAll()) {
    if (FindNearest(reach, best)) found.push_back(best);
  } else {
    // The best place is found first and handed to FindAll as a place already known.
    if (FindBest(reach, VekMathVector(), best)) found.push_back(best);
    if (WantsAll()) {
      VekSurSurNearest search = MakeSearch(VekMathVector());
      found = KeepOneOfEach(search.FindAll(reach, found), VekMathVector());
      bool goesOn = false;
      // GoOnBeside stands before the ||, so it runs for every place; the other way round, the
      // first move would end the work for the rest.
      for (VekSurSurPlaces& places : found) goesOn = GoOnBeside(places) || goesOn;
      // Places that moved on may have reached the same spot, so they are merged once more.
      if (goesOn) found = KeepOneOfEach(found, VekMathVector());
    }
  }
  return found;
}

void VekDistanceSurSurCx2::Search(const VekFacingStrips& strips) {
  // When all places are wanted, each strip keeps only those that belong to it, as the others are
  // found by their own strips. A single answer is taken as it is.
  const double resolution = GetModelTolerance().Resolution();
  for (const VekSurSurPlaces& places : FindPlaces())
    // From the axis a strip leads one way only: on the other side the distance may get greater.
    if (!WantsAll() || (strips.Holds(EvalPoint(0, places.x), EvalPoint(1, places.x + 2), resolution) &&
                        !(strips.turning >= 0 && LeadsOn(strips.axis, places))))
      AddSolution(places, 2);
}

std::vector<VekSurSurPlaces> VekDistanceSurSurCx2::KeepOneOfEach(const std::vector<VekSurSurPlaces>& found,
                                                                 const VekMathVector& only) {
  // Farthest distances are negated, so that smaller means better in both cases. getPair squares
  // the value, which drops the sign again: -5 becomes 25.
  const double sign = WantsLeast() ? 1 : -1;
  const auto fill = [&](VekBestPlaces& places, VekSurSurPlaces pair) {
    // A height fixes only the place on the first surface, so the foot on the plane is brought into
    // line before both points are compared.
    if (only.SquareNorm() > 0) MoveToFoot(pair);
    places.x.assign(pair.x, pair.x + 4);
    places.distance = sign * std::sqrt(pair.squareDistance);
    for (int s = 0; s < 2; ++s) places.on[s] = EvalPoint(s, pair.x + 2 * s);
  };
  const auto getPair = [](const VekBestPlaces& places) {
    return VekSurSurPlaces{{places.x[0], places.x[1], places.x[2], places.x[3]}, places.distance * places.distance};
  };
  std::vector<VekBestPlaces> all(found.size());
  for (size_t i = 0; i < found.size(); ++i) fill(all[i], found[i]);
  // The moves below change variables_, so this copy serves both as their reference and for putting
  // them back.
  const std::vector<VekCreasedDescent::Variable> variables = variables_;
  all = VekKeepOneOfEach(std::move(all), variables, GetModelTolerance().Resolution(),
                         [&](VekBestPlaces& places, VekMoves moves) {
                           VekSurSurPlaces pair = getPair(places);
                           // Shrinks both ranges of the first surface to its present place, so the
                           // descent can move only on the second one.
                           if (moves == VekMoves::kSecondShape)
                             for (size_t k = 0; k < 2; ++k) variables_[k].stretches = {pair.x[k], pair.x[k]};
                           if (moves != VekMoves::kNone) Descend(pair, only, nullptr);
                           // Put back after each call, or the next descent would still be held to
                           // a single place.
                           variables_ = variables;
                           fill(places, pair);
                           const VekMathVector gap = places.on[0] - places.on[1];
                           // Without a descent the distance is measured anew from the two points;
                           // for heights only the part along the normal counts.
                           if (moves == VekMoves::kNone)
                             places.distance = sign * (only.SquareNorm() > 0 ? std::fabs(gap * only) : gap.Norm());
                         });
  std::vector<VekSurSurPlaces> kept;
  for (const VekBestPlaces& places : all) kept.push_back(getPair(places));
  return kept;
}

void VekDistanceSurSurCx2::FindCreases() {
  variables_.clear();
  // Both surfaces append to one list, so its order must match the row of four parameters. Call
  // this after each change of searched_.
  for (int s = 0; s < 2; ++s) VekAddVariables(*surfaces_[s]->GetBasicSurface(), searched_[s], true, variables_);
}

void VekDistanceSurSurCx2::Descend(VekSurSurPlaces& places, const VekMathVector& only,
                                   const VekSurSurNearest::Box* box) const {
  std::vector<VekCreasedDescent::Variable> inBox;
  for (size_t k = 0; box && k < variables_.size(); ++k) {
    const std::vector<double>& ends = variables_[k].stretches;
    inBox.push_back({{box->low[k]}, variables_[k].partner});
    // Only creases strictly inside the box divide it: stretches 0, 4, 10 and a box from 3 to 8
    // give 3, 4, 8, while a box from 5 to 8 keeps just its ends.
    for (size_t i = 1; i + 1 < ends.size(); ++i)
      if (ends[i] > box->low[k] && ends[i] < box->high[k]) inBox[k].stretches.push_back(ends[i]);
    inBox[k].stretches.push_back(box->high[k]);
  }
  const VekMathFunctionXY *f[3], *g[3];
  surfaces_[0]->GetEquation(f[0], f[1], f[2]), surfaces_[1]->GetEquation(g[0], g[1], g[2]);
  double origin[3], normal[3];
  // The plane for heights goes through the present place on the second surface, with the given
  // direction as its normal. Both functions are built, but only one is used.
  EvalPoint(1, places.x + 2).GetCoord(origin), only.GetCoord(normal);
  const VekEquationDistanceSurPln height(configuration_.Get(), origin, normal, f[0], f[1], f[2], GetModelTolerance());
  const VekEquationDistanceSurSur apart(configuration_.Get(), f[0], f[1], f[2], g[0], g[1], g[2]);
  const OfTwoVariables heightOfPlace(height);
  const bool isHeight = only.SquareNorm() > 0;
  const VekMathFunctionRN& distance = isHeight ? static_cast<const VekMathFunctionRN&>(heightOfPlace) : apart;
  VekCreasedDescent descent(
      distance, box ? inBox : variables_, !WantsLeast(), GetModelTolerance(), configuration_.Get(),
      [&](const double* a, const double* b) {
        // Tells the descent whether two rows of parameters are the same place, judged in space.
        // For heights the row ends after the first surface, so the second must not be read.
        for (int side = 0; side < (isHeight ? 1 : 2); ++side)
          if (EvalPoint(side, a + 2 * side).DistanceTo(EvalPoint(side, b + 2 * side)) > GetModelTolerance().Epsg())
            return false;
        return true;
      });
  // Best places on a crease are reached only by a descent that stops there and looks further.
  const bool hasCreases = std::any_of(variables_.begin(), variables_.end(),
                                      [](const VekCreasedDescent::Variable& one) { return one.stretches.size() > 2; });
  places.squareDistance = descent.Run(places.x, WantsAll() || hasCreases);
}

// Places may look best because slopes and bends vanish there, though the distance gets better beside them: with a
// higher power of the way, or behind a joint of patches where only the bend changes. Goes on from such places.
bool VekDistanceSurSurCx2::GoOnBeside(VekSurSurPlaces& places) const {
  constexpr double kSteps[] = {0x1p-14, 0x1p-12, 0x1p-10, 0x1p-8, 0x1p-6};  // of the range of a parameter
  constexpr double kFollow = 8;    // so many times the step the others may move with it
  constexpr double kLevel = 1e-3;  // of the smallest length: along a line of equally good places there is only rounding
  const double sign = WantsLeast() ? 1 : -1, epsilon = GetModelTolerance().Epsg(),
               own = sign * std::sqrt(places.squareDistance);
  if (WantsLeast() && own <= epsilon) return false;
  // In a pole one parameter leads nowhere, and the other one in any direction.
  const auto leadsOn = [&](size_t k) {
    const int side = static_cast<int>(k / 2);
    VekSurSurPlaces opposite = places;
    const std::vector<double>& ends = variables_[k].stretches;
    const double half = 0.5 * (ends.back() - ends.front());
    // Looks half a range away: from 2 in a range of 0 to 10 it goes to 7, from 7 to 2. A full
    // range would lead back to the same point on a closed surface.
    opposite.x[k] += opposite.x[k] < ends.front() + half ? half : -half;
    return EvalPoint(side, places.x + 2 * side).DistanceTo(EvalPoint(side, opposite.x + 2 * side)) >
           GetModelTolerance().Resolution();
  };
  // How much better the best places are when one parameter has moved.
  const auto getGain = [&](size_t k, double step, VekSurSurPlaces& beside) {
    VekSurSurNearest::Box box;
    beside = places;
    for (size_t i = 0; i < variables_.size(); ++i) {
      const double low = variables_[i].stretches.front(), high = variables_[i].stretches.back();
      if (i == k) beside.x[i] += step * (high - low);
      // On a closed range of 0 to 10, 10.5 becomes 0.5, so a place at the seam can be left in both
      // directions.
      if (variables_[i].isClosed && (beside.x[i] < low || beside.x[i] > high))  // over the seam
        beside.x[i] += beside.x[i] < low ? high - low : low - high;
      // The moved parameter is pinned by a box without width there; otherwise the descent would
      // slide straight back. The others may follow: a step of 1/64 in a range of 10 gives them
      // 8/64 * 10 = 1.25 each way.
      const double reach = i == k ? 0 : kFollow * std::fabs(step) * (high - low);
      box.low[i] = std::max(low, beside.x[i] - reach), box.high[i] = std::min(high, beside.x[i] + reach);
    }
    // Outside an open range the clipping makes low and high differ. The value returned counts as a
    // clear loss and ends the steps that way.
    if (box.low[k] != box.high[k]) return -HUGE_VAL;  // behind a border
    VekSurSurPlaces best = beside;
    Descend(best, VekMathVector(), &box);
    for (size_t i = 0; i < variables_.size(); ++i) {
      if (i == k || leadsOn(i)) continue;
      box.low[i] = variables_[i].stretches.front(), box.high[i] = variables_[i].stretches.back();
      // In a pole the other parameter chooses the direction, and one start could end on a poorer
      // crest, so four starts spread over its full range compete.
      for (const double share : {0.125, 0.375, 0.625, 0.875}) {
        VekSurSurPlaces turned = beside;
        turned.x[i] = std::lerp(box.low[i], box.high[i], share);
        Descend(turned, VekMathVector(), &box);
        if (sign * (best.squareDistance - turned.squareDistance) > 0) best = turned;
      }
    }
    beside = best;
    // Positive means better for both kinds: a farthest distance that grows from 5 to 5.2 gives
    // 0.2.
    return own - sign * std::sqrt(beside.squareDistance);
  };
  // A place that stands for a line may be near the end of it.
  const auto isOnLine = [&](double step) {
    VekSurSurPlaces beside;
    for (size_t k = 0; k < variables_.size(); ++k)
      for (const double way : {-1., 1.})
        if (leadsOn(k) && std::fabs(getGain(k, way * step, beside)) <= kLevel * epsilon) return true;
    return false;
  };
  for (size_t k = 0; k < variables_.size(); ++k) {
    if (!leadsOn(k)) continue;  // only the others would move, perhaps to the next crest
    // Steps grow from 1/16384 to 1/64 of the range. A clear loss ends the direction, an even
    // result calls for a larger step, and the first clear gain is followed.
    for (const double way : {-1., 1.})
      for (const double step : kSteps) {
        VekSurSurPlaces beside;
        const double gain = getGain(k, way * step, beside);
        if (gain < -epsilon) break;
        if (gain <= epsilon) continue;
        if (isOnLine(step)) return false;
        // The box is gone now, so the pinned parameter is free again and the descent may run to
        // the true end.
        Descend(beside, VekMathVector(), nullptr);
        places = beside;
        return true;
      }
  }
  return false;
}

// --- Solutions

bool VekDistanceSurSurCx2::IsSame(const VekSurSurPlaces& a, const VekSurSurPlaces& b) const {
  // Seen in space: seams, poles and closing points have several parameters.
  const double resolution = GetModelTolerance().Resolution(), epsilon = GetModelTolerance().Epsg();
  // If each foot moves by at most the resolution, the distance changes by at most twice that;
  // larger differences rule out the same place without evaluating points.
  if (std::fabs(std::sqrt(a.squareDistance) - std::sqrt(b.squareDistance)) > 2 * resolution + epsilon) return false;
  if (EvalPoint(0, a.x).DistanceTo(EvalPoint(0, b.x)) <= resolution &&
      EvalPoint(1, a.x + 2).DistanceTo(EvalPoint(1, b.x + 2)) <= resolution)
    return true;
  // Where the surfaces meet or run alongside, one place stands for all.
  const double distance = std::sqrt(a.squareDistance);
  // For least distances all touching places count as one, however far apart they lie.
  if (WantsLeast() && std::max(distance, std::sqrt(b.squareDistance)) <= epsilon) return true;
  if (std::fabs(distance - std::sqrt(b.squareDistance)) > epsilon) return false;
  // Feet interpolated between two pairs need not lie opposite each other. Over a plane the
  // distance is therefore taken to the plane itself and does not depend on the second pair of
  // parameters.
  const VekPlane* const plane = WantsAll() ? GetPlane(1) : nullptr;
  VekMathPlane frame;
  if (plane) plane->GetPlane(frame);
  // Walks straight through the parameters of both surfaces at once. If the distance leaves the
  // tolerance at a tested share, the two places are separate solutions.
  return VekHoldsBetween([&](double share) {
    double between[4];
    for (int i = 0; i < 4; ++i) between[i] = std::lerp(a.x[i], b.x[i], share);
    const VekMathPoint place = EvalPoint(0, between);
    const double there = plane ? frame.DistanceTo(place) : place.DistanceTo(EvalPoint(1, between + 2));
    return std::fabs(there - distance) <= epsilon;
  });
}

void VekDistanceSurSurCx2::AddSolution(const VekSurSurPlaces& places, int dimension) {
  // Takes the smallest square for farthest runs as well, and before merging, so a pair that is
  // dropped as a duplicate still counts.
  bestSquare_ = std::min(bestSquare_, places.squareDistance);
  const Solution solution{
      {surfaces_[0]->CreateParam(places.x[0], places.x[1]), surfaces_[1]->CreateParam(places.x[2], places.x[3])},
      places.squareDistance,
      dimension};
  for (size_t i = 0; i < places_.size(); ++i) {
    if (!IsSame(places_[i], places)) continue;
    // The better of two equal places stays, under the index of the earlier one, so the order of
    // the results does not change. Only the first match is compared, and entries already stored
    // are not merged with each other again.
    if (WantsLeast() ? places.squareDistance < places_[i].squareDistance
                     : places.squareDistance > places_[i].squareDistance)
      places_[i] = places, solutions_[i] = solution;
    return;
  }
  places_.push_back(places), solutions_.push_back(solution);
}
