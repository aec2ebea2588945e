#include "VekFindTips.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "VekCanonicalSurface.h"
#include "VekCuspSearch.h"
#include "VekMathInterval.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekProcCurve.h"
#include "VekProcOffsetSurface.h"
#include "VekProcSurface.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekTabulatedCylinder.h"
#include "VekTolerance.h"

namespace {

// Of an offset, the tips of its base.
const std::vector<double>* GetLeaps(const VekSurface& basic, int k) {
  const auto* const offset = dynamic_cast<const VekProcOffsetSurface*>(&basic);
  return offset ? &offset->GetLeaps(k) : nullptr;
}

// Where the profile of a turned surface, or of an offset of one, crosses the axis inside a patch.
class AxisCrossings final : public VekCuspSearch {
 public:
  AxisCrossings(const VekSurface& surface, const VekMathAxis& axis, int k)
      : VekCuspSearch(2), surface_(surface), k_(k), origin_(axis.GetOrigin()) {
    VekMathVector z;
    axis.GetDirections(across_[0], across_[1], z);
  }

  std::vector<double> Run() {
    double ends[4];
    surface_.GetMaxLimits().GetExtremities(ends[0], ends[1], ends[2], ends[3]);
    other_ = ends[1 - k_];
    const VekSurParamReference& reference = *surface_.GetParamReference();
    const VekSurPatchAxis* const patches = k_ == 0 ? reference.GetAxisU() : reference.GetAxisV();
    const int first = patches ? patches->first : 1, last = patches ? patches->GetLast() : 1;
    for (patch_ = first; patch_ <= last; ++patch_) {
      low_ = patch_ == first ? ends[k_] : patches->GetLow(patch_);
      high_ = patch_ == last ? ends[k_ + 2] : patches->GetLow(patch_ + 1);
      double from = low_;
      if (const std::vector<double>* const leaps = GetLeaps(surface_, k_))
        for (const double leap : *leaps)
          if (leap > from && leap < high_) {  // which itself belongs to one side only
            const double beside = kAtEnd * (high_ - low_);
            Search(from, leap - beside), from = leap + beside;
          }
      Search(from, high_);
    }
    return std::move(found_);
  }

 private:
  void Eval(double low, double high, VekMathInterval* away, VekMathInterval* slope) const override {
    const VekMathInterval along(low, high), across(other_, other_);
    VekMathInterval jet[9];
    surface_.EvalJet(k_ == 0 ? patch_ : 1, k_ == 0 ? 1 : patch_, k_ == 0 ? along : across, k_ == 0 ? across : along, 1,
                     jet);
    const VekMathInterval place[3] = {jet[0] - origin_[0], jet[1] - origin_[1], jet[2] - origin_[2]};
    for (int d = 0; d < 2; ++d) away[d] = GetAcross(d, place), slope[d] = GetAcross(d, jet + 3 + 3 * k_);
  }
  VekMathInterval GetAcross(int d, const VekMathInterval* x) const {
    return across_[d][0] * x[0] + across_[d][1] * x[1] + across_[d][2] * x[2];
  }
  // A profile that was drawn to the axis misses it by rounding.
  double GetNear() const override { return surface_.GetToleranceObject().Epsg(); }

  const VekSurface& surface_;
  const int k_;  // the parameter along the profile
  const VekMathPoint origin_;
  VekMathVector across_[2];
  int patch_ = 0;
  double other_ = 0;
};

// Whether a profile can be searched at once. One on a swept surface may be the last of a long chain, and each link
// doubles the time that it takes to bound it.
bool IsSearchable(const VekCurve& profile) {
  if (profile.IsATypeOf(VekProcCurve::kType)) return false;
  const VekPCurve* const onSurface = profile.GetPCurve();
  if (!onSurface) return true;
  const VekSurface* const support = onSurface->GetSurface()->GetBasicSurface();
  return support->IsATypeOf(VekPlane::kType) || support->IsATypeOf(VekCanonicalSurface::kType) ||
         support->IsATypeOf(VekNurbsSurfaceType);
}

// The axis that a surface is turned about, and the parameter along its profile; -1 for other kinds, and for balls,
// which end where they meet it.
int GetTurning(const VekSurface& surface, VekMathAxis& axis) {
  if (const auto* const offset = dynamic_cast<const VekProcOffsetSurface*>(&surface))
    return GetTurning(*offset->GetReferenceSurface(), axis);
  if (const auto* const turned = dynamic_cast<const VekRevolutionSurface*>(&surface))
    return IsSearchable(*turned->GetProfile()) ? (turned->GetAxis(axis), 0) : -1;
  if (const auto* const canonical = dynamic_cast<const VekCanonicalSurface*>(&surface))
    return canonical->GetAxis(axis), canonical->IsATypeOf(VekSphere::kType) ? -1 : 1;
  return -1;
}

}  // namespace

std::vector<double> VekFindTips(const VekSurface& surface, int k) {
  const VekSurface* const basic = surface.GetBasicSurface();
  if (const auto* const image = dynamic_cast<const VekProcSurface*>(basic); image && image->GetKind() == 1)
    return VekFindTips(*image->GetSupport(), k);
  VekMathAxis axis;
  return GetTurning(*basic, axis) == k ? AxisCrossings(*basic, axis, k).Run() : std::vector<double>();
}

std::vector<double> VekFindCusps(const VekSurface& surface, int k) {
  const VekCurve* profile = nullptr;
  if (const auto* const turned = dynamic_cast<const VekRevolutionSurface*>(&surface)) profile = turned->GetProfile();
  if (const auto* const swept = dynamic_cast<const VekTabulatedCylinder*>(&surface)) profile = swept->GetProfile();
  std::vector<double> cusps;
  if (k != 0 || !profile || !IsSearchable(*profile)) return cusps;
  double low, high;
  int first, last;
  profile->GetMaxLimits().GetLocalExtremities(low, high, first, last);
  for (int arc = first; arc <= last; ++arc) {
    const VekCrvLimits span = profile->GetInternalArcLimits(arc);
    const size_t known = cusps.size();
    VekFindCusps(*profile, arc, arc == first ? low : span.GetLow().GetLocalParam(),
                 arc == last ? high : span.GetHigh().GetLocalParam(), cusps);
    for (size_t i = known; i < cusps.size(); ++i) cusps[i] = profile->CreateParam(cusps[i], arc).GetParam();
  }
  return cusps;
}

static const VekProcOffsetSurface* GetOffset(const VekSurface& surface) {
  const VekSurface* const basic = surface.GetBasicSurface();
  if (const auto* const image = dynamic_cast<const VekProcSurface*>(basic))
    return image->GetKind() == 1 ? GetOffset(*image->GetSupport()) : nullptr;
  return dynamic_cast<const VekProcOffsetSurface*>(basic);
}

std::vector<double> VekFindLeaps(const VekSurface& surface, int k) {
  std::vector<double> found;
  const VekProcOffsetSurface* const offset = GetOffset(surface);
  if (!offset || offset->GetLeaps(k).empty()) return found;
  // The base may end at its tip, as a dome does. Then the offset ends there, too, unless it was given wider limits.
  double ends[4], own[4];
  offset->GetReferenceSurface()->GetLimits().GetExtremities(ends[0], ends[1], ends[2], ends[3]);
  surface.GetLimits().GetExtremities(own[0], own[1], own[2], own[3]);
  const double near = offset->GetWidthOfLeap(k);
  std::ranges::copy_if(offset->GetLeaps(k), std::back_inserter(found), [&](double leap) {
    return (leap > own[k] + near && leap < own[k + 2] - near) ||
           (std::fabs(leap - ends[k]) > near && std::fabs(leap - ends[k + 2]) > near);
  });
  return found;
}

double VekGetWidthOfLeap(const VekSurface& surface, int k) {
  const VekProcOffsetSurface* const offset = GetOffset(surface);
  return offset ? offset->GetWidthOfLeap(k) : 0;
}
