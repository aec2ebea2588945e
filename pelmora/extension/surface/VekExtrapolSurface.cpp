/*
 * Works out how far a surface must grow beyond its borders and sets that growth going. RunOperator
 * first looks for a longer surface already linked to the input, then has FindGrowth turn the
 * wanted extension into four parameter amounts, low and high along u and v, and hands them to
 * Grow, which changes the surface itself. FindGrowth relies on EvalSpeed and FindSlowdown to
 * convert between lengths and parameters. The rest answers questions about growth without growing,
 * or links longer surfaces to their originals under one key per side.
 */
#include "pelmora/extension/VekExtrapolSurface.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <numeric>

#include "VekExtendSpline.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekMathPoint.h"
#include "VekMeasureWay.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekReportIf.h"
#include "VekSurfaceTypes.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekRaiseIntern.h"
#include "pelmora/framework/VekRequireFinite.h"

namespace {

using Side = VekExtrapolSurface::VekSurfaceSide;

// For each side or corner: does it lie low (-1), high (+1), both ways (2), or not at all (0), along u and along v?
struct Ways {
  int u, v;
};
Ways GetWays(Side side) {
  constexpr Ways kWays[] = {{0, 0},  {-1, 0}, {1, 0}, {0, -1}, {0, 1}, {-1, -1},
                            {1, -1}, {-1, 1}, {1, 1}, {2, 0},  {0, 2}, {2, 2}};
  // A value outside 1 to 11 reads as no side at all, and FindGrowth then goes by the signs of the
  // extension.
  return side >= 1 && side <= 11 ? kWays[side] : kWays[0];
}

// Older rules take a length for a difference of parameters.
bool HasLengthsInSpace(VekSoftwareConfiguration* configuration) {
  return GetOzmLevel(configuration, "VekExtrapolSurface::GetExtrapolParamLength") >=
         VekOzmVersionLevel_ExtrapolSurface_GetExtrapolParamLength;
}

// The speed along u (k = 0) or v at a place. Where the surface stands still, it is the mean one in the patch, with
// which it goes on there. In a pole, a whole line stands still, and the one through the middle of the surface tells.
double EvalSpeed(const VekSurface& surface, const VekSurParam& place, int k) {
  VekMathVector along[2];
  surface.EvalFirstDeriv(place, along[0], along[1]);
  double at[2], low[2], high[2];
  place.GetParams(at[0], at[1]);
  surface.GetPatchLimits(place.GetPatchU(), place.GetPatchV()).GetExtremities(low[0], low[1], high[0], high[1]);
  const auto getMean = [&] {
    return VekGetMeanSpeed(high[k] - low[k], [&](double share) {
      at[k] = std::lerp(low[k], high[k], share);
      return surface.EvalPoint(surface.CreateParam(at[0], at[1]));
    });
  };
  const double mean = getMean();
  // The mean speed times the width of the patch is the length of the line. At or below the
  // resolution the line counts as a pole, and the mean is taken again through the middle of the
  // other direction; getMean reads at, so changing it there is enough.
  if (mean * (high[k] - low[k]) <= surface.GetToleranceObject().Resolution()) {
    double ends[2][2];
    surface.GetLimits().GetExtremities(ends[0][0], ends[1][0], ends[0][1], ends[1][1]);
    at[1 - k] = std::midpoint(ends[1 - k][0], ends[1 - k][1]);
    return getMean();
  }
  return VekStandsStill(along[k].Norm(), mean) ? mean : along[k].Norm();
}

// How many times slower a surface may run beyond a border than at it, along u (k = 0) or v. An offset runs on like the
// surface below it, which has the same parameters.
double FindSlowdown(const VekSurface& surface, double u, double v, int k, bool atHighEnd, double length) {
  // Offsets are peeled off one by one until another kind is reached, or an offset whose basic
  // surface is a generic fillet, which is evaluated as it is.
  const VekSurface* below = &surface;
  while (below->IsATypeOf(VekOffsetSurface::kType) && !below->GetBasicSurface()->IsATypeOf(VekGenericFilletType))
    below = static_cast<const VekOffsetSurface*>(below)->GetReferenceSurface();
  // The curves that others are extruded or turned from allow for it themselves.
  static constexpr unsigned kAlongCurves[] = {VekDraftSurfaceType, VekDirectionalSurfaceType, VekSpecSurfaceType};
  // With no offset to peel, only surfaces on NURBS and the listed types are looked at further; the
  // others count as running on at the same speed.
  if (below == &surface && !surface.GetBasicSurface()->IsATypeOf(VekNurbsSurface::kType) &&
      std::find(std::begin(kAlongCurves), std::end(kAlongCurves), surface.GetType()) == std::end(kAlongCurves))
    return 1;
  VekMathVector own[2], first[2], second[3];
  surface.EvalFirstDeriv(surface.CreateParam(u, v), own[0], own[1]);
  const VekSurParam border = below->CreateParam(u, v);
  below->EvalFirstDeriv(border, first[0], first[1]);
  below->EvalSecondDeriv(border, second[0], second[1], second[2]);
  double speed = first[k].Norm();
  if (VekStandsStill(speed, EvalSpeed(*below, border, k))) return 1;
  // The scalar product over the speed is the rate at which the speed changes with the parameter.
  // The sign is turned at the high end, so that a positive value means slower further out at
  // either end.
  const double slowing = (atHighEnd ? -1 : 1) * (first[k] * second[2 * k]) / speed;
  if (slowing > 0) speed = VekGetExtensionSpeed(speed, slowing, length);
  // Compares the speed of the surface itself at the border with the one beyond: 2 at the border
  // and 0.5 beyond give 4. The floor of 1 means that growth is never shortened.
  return std::max(1., own[k].Norm() / speed);
}

}  // namespace

VekExtrapolSurface::VekExtrapolSurface(VekGeoFactory* factory, VekSurface* surface, const VekSurParam* from,
                                       VekSurfaceSide side, const VekMathVector2D& extension, short allowCreation,
                                       VekSoftwareConfiguration* configuration, VekExtrapolVectForm form)
    : VekGeoOperator(factory),
      configuration_(configuration),
      surface_(surface),
      from_(from ? *from : VekSurParam()),
      side_(side),
      extension_(extension),
      allowCreation_(allowCreation),
      form_(form) {
  // The initializers have already replaced a missing start by a default place, so a null pointer
  // gets as far as this call.
  if (!surface || !from) VekOzmnull();
  resultParam_ = from_;
}

VekExtrapolSurface::~VekExtrapolSurface() = default;

VekSurface* VekExtrapolSurface::GetResult(VekSurParam** param) {
  // The caller gets a pointer into this object, so it holds only as long as the operator does.
  if (param) *param = &resultParam_;
  return result_;
}

double VekExtrapolSurface::GetExtrapolParamLength(VekSoftwareConfiguration* configuration,
                                                  const VekTolerance& tolerance, const VekSurface* surface,
                                                  const VekSurParam& param, uchar inU, double length) {
  if (VekReportMissing(surface) || !HasLengthsInSpace(configuration)) return length;
  VekMathVector alongU, alongV;
  surface->EvalFirstDeriv(param, alongU, alongV);
  const double speed = inU ? alongU.Norm() : alongV.Norm();
  // A length of 4 at speed 2 is 2 parameters. Near speed zero the quotient would explode, so the
  // length is passed through unchanged.
  return speed >= tolerance.RelativeEpsilon() ? length / speed : length;
}

// Returns 1 only if a border really moved. A 0 covers bad input, a linked longer surface and
// nothing to grow, so a caller must look at the result to tell them apart.
int VekExtrapolSurface::RunOperator() {
  result_ = nullptr;
  if (VekReportIf(!VekIsGiven(surface_) || !GetFactory())) return 0;
  VekGeoOpDebug::CheckAndActivateOzmReplay(surface_);
  VekRequireFinite(*this, "VekMathVector2D", extension_[0], extension_[1], from_, kept_.value_or(from_));
  if (VekSurface* known = CheckForExistingResult(surface_, side_)) {
    result_ = known;
    return 0;
  }
  result_ = surface_;
  // Taken before Grow, which changes the surface in place; the comparison at the end needs the old
  // borders.
  const VekSurLimits former = surface_->GetMaxLimits();
  Growth growth = FindGrowth(former);
  if (growth.IsNone()) return 0;
  if (surface_->GetBasicSurface()->IsATypeOf(VekNurbsSurface::kType)) GrowAtLeastATenth(growth);
  Grow(surface_, growth);
  double before[4], after[4];
  former.GetExtremities(before[0], before[1], before[2], before[3]);
  surface_->GetMaxLimits().GetExtremities(after[0], after[1], after[2], after[3]);
  // Growth that was asked for may still not come, since some kinds leave out poles or closed
  // borders, so the limits decide.
  return after[0] < before[0] || after[1] < before[1] || after[2] > before[2] || after[3] > before[3];
}

// Gives the parameters to add at each end. The extension counts from the start point, not from the
// border, so only the part that sticks out is growth.
VekExtrapolSurface::Growth VekExtrapolSurface::FindGrowth(const VekSurLimits& limits) const {
  const VekTolerance& lengths = GetModelTolerance();
  double amount[2] = {extension_[0], extension_[1]}, perLength[2] = {1, 1};
  // The speeds are those at the start point. Older levels keep the factor 1, so a length is used
  // as it stands.
  if (HasLengthsInSpace(configuration_.Get()))
    for (int k = 0; k < 2; ++k)
      if (const double speed = EvalSpeed(*surface_, from_, k); speed >= lengths.RelativeEpsilon())
        perLength[k] = 1 / speed;
  if (form_ != ParameterForm)
    for (int k = 0; k < 2; ++k) amount[k] *= perLength[k];

  double low[2], high[2], start[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  from_.GetParams(start[0], start[1]);
  const Ways ways = GetWays(side_);
  const double model = GetFactory()->GetModelSize(), epsg = lengths.Epsg();
  Growth growth;
  for (int k = 0; k < 2; ++k) {
    const int way = k == 0 ? ways.u : ways.v;
    double* out = k == 0 ? growth.u : growth.v;
    const double size = std::fabs(amount[k]);
    const bool isDown = way == -1 || way == 2 || (way == 0 && amount[k] < 0);
    const bool isUp = way == 1 || way == 2 || (way == 0 && amount[k] > 0);
    // Nothing reaches beyond the model. Parameters may, where many of them count for one length.
    const double farthest = model * std::max(1., perLength[k]);
    // What is left up to the farthest value, and zero if the surface already reaches beyond it:
    // with farthest 1000, a high border of 900 leaves 100 and one of 1200 leaves 0.
    const double room[] = {low[k] - std::min(-farthest, low[k]), std::max(farthest, high[k]) - high[k]};
    // Low border 0, start 2 and size 5 aim at -3, so 3 are added. Size 1 aims at 1, inside the
    // surface, and gives a negative amount that is set to 0 below.
    if (isDown) out[0] = std::min(low[k] - (start[k] - size), room[0]);
    if (isUp) out[1] = std::min(start[k] + size - high[k], room[1]);
    for (int end = 0; end < 2; ++end) {
      if (out[end] < epsg) {
        out[end] = 0;
      } else if (form_ != ParameterForm && HasLengthsInSpace(configuration_.Get())) {
        const double border = end == 0 ? low[k] : high[k];
        const double slowdown =
            FindSlowdown(*surface_, k == 0 ? border : start[0], k == 0 ? start[1] : border, k, end == 1, out[end]);
        // Stretching may push the amount past the room again, so it is cut a second time.
        out[end] = std::min(out[end] * slowdown, room[end]);
      }
    }
  }
  return growth;
}

// The argument only picks the end to report. The growth is still worked out for side_, so an end
// that side_ or the sign of the extension leaves out gives 0.
short VekExtrapolSurface::NeedsExtrapolationOnSide(VekSurfaceSide side) const {
  if (!VekIsGiven(surface_) || side < LowU || side > HighV) return 0;
  const Growth growth = FindGrowth(surface_->GetMaxLimits());
  const double amounts[] = {growth.u[0], growth.u[1], growth.v[0], growth.v[1]};
  return amounts[side - 1] > 0;
}

// A surface that grows by very little again and again gets many narrow patches.
void VekExtrapolSurface::GrowAtLeastATenth(Growth& growth) const {
  double low[2], high[2], start[2];
  surface_->GetMaxLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  from_.GetParams(start[0], start[1]);
  for (int k = 0; k < 2; ++k) {
    double* out = k == 0 ? growth.u : growth.v;
    const double speed = EvalSpeed(*surface_, from_, k);
    if (!(out[0] > 0 || out[1] > 0) || speed < GetModelTolerance().RelativeEpsilon()) continue;
    // The length of the whole surface in this direction, measured through the start point.
    const double length = VekMeasureWay(19, [&](double share) {
      double place[] = {start[0], start[1]};
      place[k] = std::lerp(low[k], high[k], share);
      return surface_->EvalPoint(surface_->CreateParam(place[0], place[1]));
    });
    if (length <= GetModelTolerance().Resolution()) continue;  // at a pole
    // A length of 100 at speed 2 gives a floor of 5 parameters. Ends that do not grow stay at 0.
    for (int end = 0; end < 2; ++end)
      if (out[end] > 0) out[end] = std::max(out[end], 0.1 * length / speed);
  }
}

// --- Longer surfaces kept on a surface

int VekGetExtrapolAttributeKey(VekExtrapolSurface::VekSurfaceSide side) {
  constexpr int kLowU = 991;  // links are saved with their keys: the same in every process, and below those of hosts
  // Each of the four sides has its own key, counted up from kLowU; a corner or another value gives
  // 0, which the callers take as no key.
  return side >= VekExtrapolSurface::LowU && side <= VekExtrapolSurface::HighV ? kLowU + side - 1 : 0;
}

VekSurface* VekExtrapolSurface::CheckForExistingResult(VekSurface* surface, VekSurfaceSide side) {
  if (VekReportIf(!surface)) return nullptr;
  const int key = VekGetExtrapolAttributeKey(side);
  // The link is cast without a check, so only surfaces may be stored under these keys.
  return key ? static_cast<VekSurface*>(surface->GetLinkedObject(key)) : nullptr;
}

void VekExtrapolSurface::StoreAsExistingResult(VekSurface* surface, VekSurface* result, VekSurfaceSide side) {
  const int key = VekGetExtrapolAttributeKey(side);
  if (!surface || !result || !key) return VekOzmnull();
  // A side is stored once: a second result is an error, not a replacement.
  if (surface->GetLinkedObject(key)) VekRaiseIntern(0x20005);
  surface->SetAttribute(result, key);
}
