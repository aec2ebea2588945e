/*
 * Enlarges the limits of two surfaces so that they cover each other along a given direction. The
 * corners of the second surface's limits are shot onto the first; each hit widens the limits on
 * both, and a margin is added. The second surface itself is extended to hold its new limits, while
 * those of the first are cut to what it already has. The context must be set before the run, and
 * GetLimits then returns the results.
 */
#include "pelmora/extension/VekContextualSurfaceExtrapol.h"

#include <algorithm>
#include <cmath>

#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekLineShot.h"
#include "VekMathVector2D.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/extension/VekExtrapolSurface.h"
#include "pelmora/factories/ExtensionFactories.h"
#include "pelmora/framework/VekRequireFinite.h"

VekContextualSurfaceExtrapol::VekContextualSurfaceExtrapol(VekGeoFactory* factory,
                                                           VekSoftwareConfiguration* configuration)
    : VekGeoOperator(factory), configuration_(configuration) {}

const VekString* VekContextualSurfaceExtrapol::GetOperatorId() { return VekIdOf<"VekContextualSurfaceExtrapol">(); }

void VekContextualSurfaceExtrapol::SetDraftNeutralContext(VekSurface* first, const VekSurLimits& firstLimits,
                                                          VekSurface* second, const VekSurLimits& secondLimits,
                                                          const VekMathBox& box, const VekMathVector& direction,
                                                          double ratio) {
  first_ = first, second_ = second;
  // The results start as the given limits, so GetLimits has an answer even before a run.
  firstLimits_ = firstResult_ = firstLimits;
  secondLimits_ = secondResult_ = secondLimits;
  box_ = box, direction_ = direction, ratio_ = ratio;
}

// Leaves limits untouched for a surface that is neither of the two. If both are the same surface,
// the first result is returned.
void VekContextualSurfaceExtrapol::GetLimits(VekSurface* surface, VekSurLimits& limits) const {
  if (surface && surface == first_)
    limits = firstResult_;
  else if (surface && surface == second_)
    limits = secondResult_;
}

// Missing surfaces or empty limits are no failure here: the result is still 0 and the limits stay
// as given.
int VekContextualSurfaceExtrapol::RunOperator() {
  firstResult_ = firstLimits_, secondResult_ = secondLimits_;
  if (VekReportMissing(GetFactory(), first_, second_) || firstLimits_.IsEmpty() || secondLimits_.IsEmpty()) return 0;
  VekRequireFinite(*this, "VekSurLimits", firstLimits_, secondLimits_, VekMathPoint() + direction_, ratio_);
  RunOnDraftNeutral();
  return 0;
}

bool VekContextualSurfaceExtrapol::IntersectLineSurface(const VekMathPoint& point, const VekMathVector& direction,
                                                        VekSurface* surface, const VekMathBox& box, double& w,
                                                        VekSurParam& param) const {
  // The shot is as long as the model size, or as the diagonal of the box if that is shorter.
  double length = GetFactory()->GetModelSize();
  if (!box.IsEmpty()) {
    VekMathPoint low, high;
    box.GetLow(low), box.GetHigh(high);
    length = std::min(length, low.DistanceTo(high));
  }
  const std::vector<VekLineHit> hits =
      VekShootLine(GetFactory(), configuration_.Get(), point, direction, surface, length, &box);
  if (hits.empty()) return false;
  // Distances are signed, so the nearest hit may lie on either side of the point.
  const VekLineHit& nearest = *std::min_element(hits.begin(), hits.end(), [](const VekLineHit& a, const VekLineHit& b) {
    return std::fabs(a.distance) < std::fabs(b.distance);
  });
  // Expressed in multiples of direction, so that direction * w leads to the hit whatever its
  // length: a hit at 6 along a vector of length 2 gives w = 3.
  w = nearest.distance / direction.Norm();
  param = nearest.place;
  return true;
}

namespace {

// Limits that are wider by a share of their own size on each side.
void Widen(const VekSurLimits& limits, double share, double wide[4]) {
  limits.GetExtremities(wide[0], wide[1], wide[2], wide[3]);
  for (int k = 0; k < 2; ++k) {
    // Taken before either end moves, so both get the same margin. The array holds low u, low v,
    // high u, high v.
    const double margin = share * (wide[2 + k] - wide[k]);
    wide[k] -= margin, wide[2 + k] += margin;
  }
}

VekSurLimits ClampToSurface(const double wanted[4], const VekSurface& surface) {
  double there[4];
  surface.GetLimits().GetExtremities(there[0], there[1], there[2], there[3]);
  for (int k = 0; k < 2; ++k) {
    // Copied because the next line overwrites the entries it clamps against.
    const double low = there[k], high = there[2 + k];
    there[k] = std::clamp(wanted[k], low, high), there[2 + k] = std::clamp(wanted[2 + k], low, high);
  }
  return VekSurLimits(surface.CreateParam(there[0], there[1]), surface.CreateParam(there[2], there[3]));
}

}  // namespace

void VekContextualSurfaceExtrapol::RunOnDraftNeutral() {
  double u[2], v[2];
  secondLimits_.GetExtremities(u[0], v[0], u[1], v[1]);
  // Both start from the given limits, which the hits can widen but not shrink.
  VekSurLimits onFirst = firstLimits_, onSecond = secondLimits_;
  bool isHit = false;
  for (const double cornerU : u)
    for (const double cornerV : v) {
      const VekSurParam corner = second_->CreateParam(cornerU, cornerV);
      double w;
      VekSurParam there;
      if (!IntersectLineSurface(second_->EvalPoint(corner), direction_, first_, box_, w, there)) continue;
      // The parameters of the second surface that lie as far along the direction, in its tangent plane.
      VekMathVector Su, Sv;
      second_->EvalFirstDeriv(corner, Su, Sv);
      const VekMathVector normal = Su ^ Sv, way = direction_ * w;
      const double area = normal.SquareNorm();
      // Without a usable normal the tangent plane is undefined and the divisions below would fail.
      // The corner is skipped before either set of limits grows, so the two stay in step.
      if (area <= GetModelTolerance().SquareAngleEpsilon() * Su.SquareNorm() * Sv.SquareNorm()) continue;
      isHit = true;
      onFirst.AddInside(there);
      onSecond.AddInside(
          second_->CreateParam(cornerU + way * (Sv ^ normal) / area, cornerV + way * (normal ^ Su) / area));
    }
  if (!isHit) return;

  constexpr double kLeastMargin = 0.1;
  double wanted[4];
  // The least margin comes on top of the ratio: with a ratio of 0.2, limits 0 to 10 become -3 to
  // 13.
  Widen(onSecond, ratio_ + kLeastMargin, wanted);
  // Has to come before the clamping, which would otherwise cut the wanted limits to the surface's
  // old ones.
  ExtendSecondTo(wanted);
  secondResult_ = ClampToSurface(wanted, *second_);
  Widen(onFirst, ratio_ + kLeastMargin, wanted);
  firstResult_ = ClampToSurface(wanted, *first_);
}

// Changes the second surface itself, first at its low corner and then at its high one.
void VekContextualSurfaceExtrapol::ExtendSecondTo(const double wanted[4]) {
  for (int end = 0; end < 2; ++end) {
    // Read anew for each end, since the extension at the low end may have changed them.
    const VekSurLimits limits = second_->GetLimits();
    const VekSurParam from = end == 0 ? limits.GetLow() : limits.GetHigh();
    double missing[2] = {wanted[2 * end] - from.GetParamU(), wanted[2 * end + 1] - from.GetParamV()};
    // Keeps outward amounts only. At the low end a wanted -3 against a limit of 0 gives -3, but
    // against a limit of -5 it gives 2, which becomes 0.
    for (double& amount : missing) amount = end == 0 ? std::min(amount, 0.) : std::max(amount, 0.);
    if (missing[0] == 0 && missing[1] == 0) continue;
    VekExtrapolSurface longer(
        GetFactory(), second_, &from, end == 0 ? VekExtrapolSurface::LowULowV : VekExtrapolSurface::HighUHighV,
        VekMathVector2D(missing[0], missing[1]), 0, configuration_.Get(), VekExtrapolSurface::ParameterForm);
    longer.Run();
  }
  // An endless surface, as a plane, only gets wider limits.
  VekSurLimits limits = second_->GetLimits();
  limits.AddInside(second_->CreateParam(wanted[0], wanted[1]));
  limits.AddInside(second_->CreateParam(wanted[2], wanted[3]));
  // Keeps the widened limits within the largest ones that the surface allows.
  limits.SetToIntersection(second_->GetMaxLimits());
  second_->SetLimits(limits);
}

VekContextualSurfaceExtrapol* CreateContextualSurfaceExtrapol(VekGeoFactory* factory,
                                                              VekSoftwareConfiguration* configuration) {
  return new VekContextualSurfaceExtrapol(factory, configuration);
}
// Unlike CreateContextualSurfaceExtrapol, this one returns null when there is no factory.
VekContextualSurfaceExtrapol* VekCreateContextualSurfaceExtrapol(VekGeoFactory* factory,
                                                                 VekSoftwareConfiguration* configuration) {
  return VekReportMissing(factory) ? nullptr : CreateContextualSurfaceExtrapol(factory, configuration);
}
