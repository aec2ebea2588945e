/*
 * Implements what surfaces of different kinds have in common: limits, patches, evaluation,
 * functions made on demand and tests of shape. Points, derivatives and normals come down to the
 * EvalJet of the kind, whose Taylor coefficients Eval turns into derivatives. Functions stand in a
 * cache that is tagged with the change counter. A cache that is out of date goes to a list of
 * retired blocks, so that pointers handed out earlier outlive the change. A kind must call
 * DefinitionChanged after its new definition is in place, since the new maximal limits are read
 * there.
 */
#include "VekSurface.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "VekCurve.h"
#include "VekFollower.h"
#include "VekGeoFactory.h"
#include "VekGeoObInError.h"
#include "VekIsClosed.h"
#include "VekKnotVector.h"
#include "VekLeavesStart.h"
#include "VekMathTransformation1D.h"
#include "VekMathTransformation2D.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsSurface.h"
#include "VekPLine.h"
#include "VekRemovedGeometry.h"
#include "VekReportIf.h"
#include "VekSpreadOverArcs.h"
#include "VekSurfaceCache.h"
#include "VekSurfaceFunctionXY.h"
#include "VekSurfaceJet.h"
#include "VekTolerance.h"

// A node of the lock-free list of data that readers may still use. The shared pointer knows how to
// delete its block, so blocks of different types can stand in one list.
struct VekSurface::Retired {
  std::shared_ptr<const void> block;
  Retired* next;
  // The caller must be the sole holder of the chain. The successor is read before its node is
  // deleted.
  static void Free(Retired* first) {
    while (first) {
      Retired* const next = first->next;
      delete first;
      first = next;
    }
  }
};

// The first stamp is 1, so 0 is free to mean none. Relaxed order suffices, because the numbers
// must differ but don't publish other data.
static uint64_t MakeStamp() {
  static std::atomic<uint64_t> last{0};
  return last.fetch_add(1, std::memory_order_relaxed) + 1;
}

VekSurface::VekSurface(VekGeoFactory* holder) : VekGeometry(holder), stamp_(MakeStamp()) {}

const VekTolerance& VekSurface::ToleranceOf(VekGeoFactory* holder) {
  return holder ? holder->GetToleranceObject() : VekGetDefaultTolerance();
}

// The relaxed loads rely on no other thread using the surface any more.
VekSurface::~VekSurface() {
  if (followers_.load(std::memory_order_acquire)) VekFollower::ForgetAll(*this);
  delete cache_.load(std::memory_order_relaxed);
  Retired::Free(retired_.load(std::memory_order_relaxed));
}

// --- Parameters and limits

void VekSurface::GetLimits(VekSurLimits& limits) const { limits = limits_; }

// Goes through the virtual overload, so a kind that overrides that one changes both.
VekSurLimits VekSurface::GetLimits() const {
  VekSurLimits limits;
  GetLimits(limits);
  return limits;
}

void VekSurface::GetMaxLimits(VekSurLimits& limits) const { limits = limits_; }

VekSurLimits VekSurface::GetMaxLimits() const {
  VekSurLimits limits;
  GetMaxLimits(limits);
  return limits;
}

void VekSurface::GetInternalLimits(VekSurLimits& limits) const { GetMaxLimits(limits); }

// Nothing is stored before the check, so limits that are refused leave the current ones as they
// were. With maximal limits 0 to 10, a high bound of 10 + epsilon / 2 is accepted and stored as
// exactly 10.
void VekSurface::SetLimits(const VekSurLimits& limits) {
  double low[2], high[2], maxLow[2], maxHigh[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  GetMaxLimits().GetExtremities(maxLow[0], maxLow[1], maxHigh[0], maxHigh[1]);
  const double epsilon = GetToleranceObject().Epsg();
  bool isInside = !limits.IsEmpty();
  for (int k = 0; k < 2; ++k) {
    isInside = isInside && low[k] >= maxLow[k] - epsilon && high[k] <= maxHigh[k] + epsilon;  // false for not-a-number
    low[k] = std::clamp(low[k], maxLow[k], maxHigh[k]);
    high[k] = std::clamp(high[k], maxLow[k], maxHigh[k]);
  }
  if (!isInside)
    (new VekGeoObInError("GeoObInParameterOutsideLimits_ERR_1000", "VekGeometricObjects"))->Throw(__FILE__, __LINE__);
  // The stored limits carry the reference of this surface, whatever reference the given ones had.
  limits_.SetExtremities(low[0], low[1], high[0], high[1], reference_);
}

void VekSurface::CreateParam(double localU, int patchU, double localV, int patchV, VekSurParam& param) const {
  param = VekSurParam(localU, patchU, localV, patchV, GetParamReference());
}

VekSurParam VekSurface::CreateParam(double localU, int patchU, double localV, int patchV) const {
  return VekSurParam(localU, patchU, localV, patchV, GetParamReference());
}

// --- Patches

void VekSurface::GetNumberOfPatches(int& nU, int& nV) const {
  // Each pointer is loaded once, so that the test and the use see the same axis even when SetAxes
  // stores another one meanwhile.
  const VekSurPatchAxis *const u = reference_->GetAxisU(), *const v = reference_->GetAxisV();
  nU = u ? u->GetCount() : 1;
  nV = v ? v->GetCount() : 1;
}

namespace {
// The range of one patch; false when it does not exist.
bool GetPatchRange(const VekSurPatchAxis* axis, int patch, double maxLow, double maxHigh, double& low, double& high) {
  // A single patch has no ends of its own and covers the maximal limits.
  if (!axis || axis->ends.size() < 3) {
    low = maxLow, high = maxHigh;
    return patch == (axis ? axis->first : 1);
  }
  // Numbers may begin below 1: with first = -1 and three patches, -1, 0 and 1 exist, and patch 0
  // lies between ends[1] and ends[2].
  if (patch < axis->first || patch > axis->GetLast()) return false;
  low = axis->ends[size_t(patch - axis->first)];
  high = axis->ends[size_t(patch - axis->first) + 1];
  return true;
}

// Both corners are attached to the patch explicitly. By its value alone the high corner would
// belong to the next patch, because an inner end counts to the patch that starts there.
void SetToPatch(int i, int j, double u0, double v0, double u1, double v1, const VekSurParamReference* reference,
                VekSurLimits& limits) {
  VekSurParam low(u0, v0, reference), high(u1, v1, reference);
  low.AttachTo(i, j);
  high.AttachTo(i, j);
  limits.SetExtremities(low, high);
}
}  // namespace

// Does not clip, unlike GetPatchLimits: with maximal limits 0 to 5, a patch from 3 to 8 gives 3 to
// 8 here and 3 to 5 there.
void VekSurface::GetInternalPatchLimits(int i, int j, VekSurLimits& limits) const {
  double u0, v0, u1, v1;
  GetMaxLimits().GetExtremities(u0, v0, u1, v1);
  // The maximal bounds are passed by value, so the same variables can take the result.
  const bool exists = GetPatchRange(reference_->GetAxisU(), i, u0, u1, u0, u1) &&
                      GetPatchRange(reference_->GetAxisV(), j, v0, v1, v0, v1);
  if (exists)
    SetToPatch(i, j, u0, v0, u1, v1, reference_, limits);
  else
    limits.SetEmpty();
}

VekSurLimits VekSurface::GetPatchLimits(int i, int j) const {
  VekSurLimits limits;
  GetPatchLimits(i, j, limits);
  return limits;
}

void VekSurface::GetPatchLimits(int i, int j, VekSurLimits& limits) const {
  double maxU0, maxV0, maxU1, maxV1, u0, v0, u1, v1;
  GetMaxLimits().GetExtremities(maxU0, maxV0, maxU1, maxV1);
  const bool exists = GetPatchRange(reference_->GetAxisU(), i, maxU0, maxU1, u0, u1) &&
                      GetPatchRange(reference_->GetAxisV(), j, maxV0, maxV1, v0, v1);
  u0 = std::max(u0, maxU0), u1 = std::min(u1, maxU1), v0 = std::max(v0, maxV0), v1 = std::min(v1, maxV1);
  // Clipping may leave no width: with maximal limits 0 to 5, a patch from 5 to 8 becomes 5 to 5
  // and is reported as empty.
  if (exists && u0 < u1 && v0 < v1)
    SetToPatch(i, j, u0, v0, u1, v1, reference_, limits);
  else
    limits.SetEmpty();
}

const VekKnotVector* VekSurface::GetKnotVectorU() const { return nullptr; }
const VekKnotVector* VekSurface::GetKnotVectorV() const { return nullptr; }

std::span<const double> VekSurface::GetInnerLines(int) const { return {}; }

// A line u = c is stored as 1 u + 0 v = c. The loops begin at the second patch, so the outer
// borders of the surface are not among the lines.
void VekSurface::FindLines(std::vector<VekSurLine>& lines) const {
  for (const double u : GetInnerLines(3)) lines.push_back({1, 0, u});
  if (const VekSurPatchAxis* const u = reference_->GetAxisU())
    for (int patch = u->first + 1; patch <= u->GetLast(); ++patch) lines.push_back({1, 0, u->GetLow(patch)});
  if (const VekSurPatchAxis* const v = reference_->GetAxisV())
    for (int patch = v->first + 1; patch <= v->GetLast(); ++patch) lines.push_back({0, 1, v->GetLow(patch)});
}

// A direction with one patch has no border and sets no bound. Several patches without a knot
// vector count as 0, the cautious answer, since nothing is known of their derivatives.
int VekSurface::GetContinuityAcrossPatches() const {
  int least = VekCurve::kSmooth;
  const VekSurPatchAxis* const axes[2] = {reference_->GetAxisU(), reference_->GetAxisV()};
  const VekKnotVector* const knots[2] = {GetKnotVectorU(), GetKnotVectorV()};
  for (const int k : {0, 1})
    if (axes[k] && axes[k]->GetCount() > 1) least = std::min(least, knots[k] ? knots[k]->GetContinuity() : 0);
  return least;
}

// --- Evaluation

void VekSurface::Eval(const VekSurParam& param, int command, VekSurEvalLocal& result) const {
  // The highest derivative requested sets the order of the jet, which contains the lower ones too.
  // A normal needs Su and Sv, so it asks for order 1 even when they are not requested.
  const int order = command & VekSurEvalCommand::EvalThirdDeriv                                     ? 3
                    : command & VekSurEvalCommand::EvalSecondDeriv                                  ? 2
                    : command & (VekSurEvalCommand::EvalFirstDeriv | VekSurEvalCommand::EvalNormal) ? 1
                                                                                                    : 0;
  EvalJet(param.GetPatchU(), param.GetPatchV(), param.GetParamU(), param.GetParamV(), order, result.values);
  // A Taylor coefficient of du^i dv^j is the derivative divided by i! j!, so Suu is twice its
  // coefficient. The point, Su and Sv, at k = 0 to 2, need no factor.
  for (int k = 3; k < VekJetSize(order); ++k)
    for (int c = 0; c < 3; ++c) result.values[3 * k + c] *= kVekJetFactor[k];
  // hasNormal is set in this branch alone, so it tells nothing about an evaluation without
  // EvalNormal.
  if (command & VekSurEvalCommand::EvalNormal)
    result.hasNormal = EvalUnitNormal(param, result.values + 3, result.values + 6, result.normal);
}

void VekSurface::EvalPoint(const VekSurParam& param, VekMathPoint& point) const {
  VekSurEvalLocal result;
  Eval(param, VekSurEvalCommand::EvalPoint, result);
  result.GetPoint(point);
}

VekMathPoint VekSurface::EvalPoint(const VekSurParam& param) const {
  VekMathPoint point;
  EvalPoint(param, point);
  return point;
}

void VekSurface::EvalFirstDeriv(const VekSurParam& param, VekMathVector& Su, VekMathVector& Sv) const {
  VekSurEvalLocal result;
  Eval(param, VekSurEvalCommand::EvalFirstDeriv, result);
  result.GetFirstDeriv(Su, Sv);
}

void VekSurface::EvalSecondDeriv(const VekSurParam& param, VekMathVector& Suu, VekMathVector& Suv,
                                 VekMathVector& Svv) const {
  VekSurEvalLocal result;
  Eval(param, VekSurEvalCommand::EvalSecondDeriv, result);
  result.GetSecondDeriv(Suu, Suv, Svv);
}

int VekSurface::EvalNormal(const VekSurParam& param, VekMathVector& unitNormal) const {
  VekSurEvalLocal result;
  Eval(param, VekSurEvalCommand::EvalNormal, result);
  return result.GetNormal(unitNormal);
}

// Rows are packed without gaps, in the fixed order of the tests below: a command of point and
// normal gives 6 numbers a row. The caller must provide room for n rows.
void VekSurface::EvalPatch(int i, int j, const double* localUV, int n, int command, double* out) const {
  VekSurEvalLocal result;
  for (int point = 0; point < n; ++point) {
    Eval(CreateParam(localUV[2 * point], i, localUV[2 * point + 1], j), command, result);
    // Copies to the row and moves `out` behind the copy, so each write goes on where the last one
    // ended.
    const auto write = [&out](const double* values, int count) { out = std::copy(values, values + count, out); };
    if (command & VekSurEvalCommand::EvalPoint) write(result.values, 3);
    if (command & VekSurEvalCommand::EvalFirstDeriv) write(result.values + 3, 6);
    if (command & VekSurEvalCommand::EvalNormal) {
      // The result is reused from point to point, so without this a normal of an earlier point
      // could get into the row.
      if (!result.hasNormal) std::fill(result.normal, result.normal + 3, 0.0);
      write(result.normal, 3);
    }
    // Entry k of the jet begins at 3 k: the second derivatives are entries 3 to 5, the third ones
    // 6 to 9.
    if (command & VekSurEvalCommand::EvalSecondDeriv) write(result.values + 9, 9);
    if (command & VekSurEvalCommand::EvalThirdDeriv) write(result.values + 18, 12);
  }
}

// --- Functions and other data made on demand

unsigned VekSurface::GetChangeCounter() const { return VekGeometry::GetChangeCounter(); }

// Returns the cache for the present change count and makes one when it is missing or stale.
// Threads may build caches at the same time, but each exchange lets one of them publish.
const VekSurfaceCache& VekSurface::GetCache() const {
  // Read before the cache is built: when the shape changes meanwhile, the tag is already out of
  // date and a later call makes a new cache.
  const unsigned changes = GetChangeCounter();
  VekSurfaceCache* known = cache_.load(std::memory_order_acquire);
  while (!known || known->changes != changes) [[unlikely]] {
      if (GetState() & VekOzmObject::kRemoved) VekRemovedGeometry::Refuse();  // nobody would free its cache
      int nU, nV;
      GetNumberOfPatches(nU, nV);
      const VekSurPatchAxis *const u = reference_->GetAxisU(), *const v = reference_->GetAxisV();
      auto fresh = std::make_unique<VekSurfaceCache>(changes, u ? u->first : 1, v ? v->first : 1, nU, nV);
      // On failure, `known` receives the cache that another thread stored, the fresh one is
      // deleted by its owner, and the loop tests the tag again.
      if (cache_.compare_exchange_strong(known, fresh.get(), std::memory_order_acq_rel)) {
        // The stale cache may still own functions that callers hold, so it is retired instead of
        // deleted.
        if (known) Retire(std::shared_ptr<const void>(known, [](VekSurfaceCache* cache) { delete cache; }));
        return *fresh.release();
      }
    }
  return *known;
}

void VekSurface::Retire(std::shared_ptr<const void> block) const {
  // Without a lock, the data that the last change retired is kept for its readers, but older data is not.
  if (GetLockCount() == 0) Retired::Free(retired_.exchange(nullptr, std::memory_order_acq_rel));
  Retired* const entry = new Retired{std::move(block), retired_.load(std::memory_order_relaxed)};
  // When the exchange fails, it loads the present head into entry->next, so the loop needs no body
  // to try again.
  while (!retired_.compare_exchange_weak(entry->next, entry, std::memory_order_acq_rel)) {
  }
}

// The exchange detaches the whole list in one step, so no node is freed twice, and a block retired
// meanwhile starts a new list.
void VekSurface::OnUnlocked() const { Retired::Free(retired_.exchange(nullptr, std::memory_order_acq_rel)); }

// `former` holds the maximal limits before the change. As scaleU is merely passed on to the
// followers, `former` and limits_ have to be in the new scale of u already.
void VekSurface::DefinitionChanged(const VekSurLimits& former, double scaleU) {
  if (VekSurfaceCache* const cache = cache_.exchange(nullptr, std::memory_order_acq_rel))
    Retire(std::shared_ptr<const void>(cache, [](VekSurfaceCache* old) { delete old; }));
  double bound[4], old[4], now[4];
  limits_.GetExtremities(bound[0], bound[1], bound[2], bound[3]);
  former.GetExtremities(old[0], old[1], old[2], old[3]);
  const VekSurLimits maxLimits = GetMaxLimits();
  maxLimits.GetExtremities(now[0], now[1], now[2], now[3]);
  // The bounds stand as low u, low v, high u, high v, so k % 2 is the direction. A bound that
  // equals the former maximal one follows it; others are clamped. With former limits 0 to 10 and
  // current ones 2 to 10, new limits 0 to 15 give 2 to 15. Empty current limits become the maximal
  // ones.
  for (int k = 0; k < 4; ++k)
    bound[k] = bound[k] == old[k] || limits_.IsEmpty() ? now[k] : std::clamp(bound[k], now[k % 2], now[k % 2 + 2]);
  limits_.SetExtremities(bound[0], bound[1], bound[2], bound[3], reference_);
  MarkChanged();
  // The followers are told last, so that they find the new limits and the change already marked.
  if (followers_.load(std::memory_order_acquire)) VekFollower::TellAll(*this, scaleU);
}

// The factor must be positive, or the low and high bounds would change places. Limits 1 to 3 in u
// with factor 2 become 2 to 6, while v stays.
VekSurLimits VekSurface::ScaleU(const VekSurLimits& limits, double factor) {
  double u0, v0, u1, v1;
  limits.GetExtremities(u0, v0, u1, v1);
  return VekSurLimits(u0 * factor, v0, u1 * factor, v1, limits.GetReference());
}

void VekSurface::ScaleLimitsU(double factor) { limits_ = ScaleU(limits_, factor); }

std::unique_ptr<VekMathFunctionXY> VekSurface::CreatePatchFunction(int i, int j, int coordinate) const {
  return std::make_unique<VekSurfaceFunctionXY>(*this, i, j, coordinate);
}

std::unique_ptr<VekMathFunctionXY> VekSurface::CreateWholeFunction(int coordinate, FunctionParts&) const {
  int nU, nV;
  GetNumberOfPatches(nU, nV);
  if (nU == 1 && nV == 1) {  // local = global
    const VekSurPatchAxis *const u = reference_->GetAxisU(), *const v = reference_->GetAxisV();
    // Through this call, a kind that overrides CreatePatchFunction gives its simpler function for
    // the whole surface too.
    return CreatePatchFunction(u ? u->first : 1, v ? v->first : 1, coordinate);
  }
  return std::make_unique<VekSurfaceFunctionXY>(*this, coordinate);
}

std::unique_ptr<VekMathFunctionRN> VekSurface::CreateImplicitEquation() const { return nullptr; }

// Makes the three coordinates together and keeps them in the cache. The parts they borrow stand in
// the same object, so both live equally long.
void VekSurface::GetEquation(const VekMathFunctionXY*& x, const VekMathFunctionXY*& y,
                             const VekMathFunctionXY*& z) const {
  const VekSurfaceCache::Functions& functions = GetCache().whole.Get([this] {
    auto made = std::make_unique<VekSurfaceCache::Functions>();
    for (int k = 0; k < 3; ++k) made->xyz[k] = CreateWholeFunction(k, made->parts);
    return made;
  });
  x = functions.xyz[0].get(), y = functions.xyz[1].get(), z = functions.xyz[2].get();
}

void VekSurface::GetPatchEquation(int i, int j, const VekMathFunctionXY*& x, const VekMathFunctionXY*& y,
                                  const VekMathFunctionXY*& z) const {
  const VekSurfaceCache& cache = GetCache();
  const size_t rank = cache.Rank(i, j);
  // Each patch has its own slot, so functions are made just for the patches asked for.
  const VekSurfaceCache::Functions& functions = cache.functions[rank].Get([this, i, j] {
    auto made = std::make_unique<VekSurfaceCache::Functions>();
    for (int k = 0; k < 3; ++k) made->xyz[k] = CreatePatchFunction(i, j, k);
    return made;
  });
  x = functions.xyz[0].get(), y = functions.xyz[1].get(), z = functions.xyz[2].get();
}

const VekMathFunctionRN* VekSurface::GetImplicitEquation() const {
  return GetCache()
      .implicit
      .Get([this] {
        // The wrapper makes a null equation an answer that can be stored like another.
        auto made = std::make_unique<VekSurfaceCache::Implicit>();
        made->equation = CreateImplicitEquation();
        return made;
      })
      .equation.get();
}

// --- Shape

VekSurface* VekSurface::GetBasicSurface() const { return const_cast<VekSurface*>(this); }
double VekSurface::GetPeriodU() const { return 0; }
double VekSurface::GetPeriodV() const { return 0; }
int VekSurface::GetTransformation1D(VekMathTransformation1D&, VekMathTransformation1D&) const { return 0; }
VekIsoParameter VekSurface::GetStraightIso() const { return VekIsoNone; }

// Tests direction k, 0 for u and 1 for v, from cheap to costly: a whole period, the seam of a
// NURBS definition, then points on both borders. Without a whole period, the surface must also
// leave its start between the borders, so a strip narrower than the resolution is not closed.
bool VekIsClosed(const VekSurface& surface, const VekSurLimits& limits, int k) {
  if (limits.IsEmpty()) return false;
  double low[2], high[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  const double period = k == 0 ? surface.GetPeriodU() : surface.GetPeriodV();
  constexpr double kWholeTurn = 1e-12;  // of the period
  // The tolerance is relative, as a period can have different units: for a period of 360 the width
  // may differ by 3.6e-10.
  if (period > 0 && std::fabs(high[k] - low[k] - period) <= kWholeTurn * period) return true;
  const double resolution = surface.GetToleranceObject().Resolution();
  constexpr int kSteps = 8;  // along the border
  const int along = 1 - k;
  // `value` runs in the tested direction and `other` along the border, so the code below need not
  // distinguish u from v.
  const auto eval = [&](double value, double other) {
    VekSurParam at = limits.GetLow();
    k == 0 ? at.SetParam(value, other) : at.SetParam(other, value);
    return surface.EvalPoint(at);
  };
  bool isSeam = false;
  if (surface.IsATypeOf(VekNurbsSurface::kType)) {
    const VekNurbsBiparData& data = static_cast<const VekNurbsSurface&>(surface).GetDefinition();
    const VekKnotVector& knots = data.GetKnots(k + 1);
    // The seam joins the first and last knot, so it says nothing about limits that are cut back
    // even slightly.
    isSeam = low[k] == knots.GetKnots()[0] && high[k] == knots.GetKnots()[knots.GetNumberOfArcs()] &&
             data.IsSeam(k + 1, resolution);
  }
  const auto isOne = [&](double other) {
    // With a known seam the borders are taken as equal, and no points are evaluated.
    return isSeam || eval(low[k], other).DistanceTo(eval(high[k], other)) <= resolution;
  };
  if (!isOne(low[along])) return false;  // as mostly: no need to look at all patches
  const auto isWideAt = [&](double other) {
    return VekLeavesStart(resolution, [&](double share) { return eval(std::lerp(low[k], high[k], share), other); });
  };
  // The middle is tried first, because at the ends the surface may shrink to a pole, where it has
  // no width.
  if (isSeam && isWideAt(std::midpoint(low[along], high[along]))) return true;
  bool isWide = false;
  for (const double other : VekSpreadOverArcs(&surface, along, low[along], high[along], kSteps)) {
    // One open place refutes closure, while one wide place suffices for the width: round the pole
    // of a sphere the line is a mere point, yet the sphere is closed.
    if (!isOne(other)) return false;
    isWide = isWide || isWideAt(other);
  }
  return isWide;
}

// Uses the current limits, so a cylinder that is cut to half a turn is not closed.
int VekSurface::IsClosedU() const { return VekIsClosed(*this, GetLimits(), 0); }
int VekSurface::IsClosedV() const { return VekIsClosed(*this, GetLimits(), 1); }

VekCurve* VekSurface::CreateIsoParametricCurve(int kind, const VekSurParam& param, VekGeoFactory* factory) const {
  if (VekReportIf(!factory)) return nullptr;
  // Both corners of the current limits get the same fixed value, so the line crosses the limits in
  // the other direction. With u from 0 to 2, v from 0 to 5 and the parameter (1, 3), VekIsoU runs
  // from (1, 0) to (1, 5).
  VekSurParam start = GetLimits().GetLow(), end = GetLimits().GetHigh();
  if (kind == VekIsoU)
    start.SetParamU(param.GetParamU()), end.SetParamU(param.GetParamU());
  else
    start.SetParamV(param.GetParamV()), end.SetParamV(param.GetParamV());
  // A line that shrinks to a point is no curve.
  const bool hasLength = VekLeavesStart(GetToleranceObject().Resolution(), [&](double share) {
    VekSurParam at = start;
    at.SetParam(share, share, start, end);
    return EvalPoint(at);
  });
  return hasLength ? factory->CreatePLine(start, end, const_cast<VekSurface*>(this)) : nullptr;
}
