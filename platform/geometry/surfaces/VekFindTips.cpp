#include "VekFindTips.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "VekCanonicalSurface.h"
#include "VekMathInterval.h"
#include "VekMathPolish.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekProcCurve.h"
#include "VekProcOffsetSurface.h"
#include "VekProcSurface.h"
#include "VekRevolutionSurface.h"
#include "VekTabulatedCylinder.h"
#include "VekTolerance.h"

namespace {

// Of an offset, the tips of its base.
const std::vector<double>* GetLeaps(const VekSurface& basic, int k) {
  const auto* const offset = dynamic_cast<const VekProcOffsetSurface*>(&basic);
  return offset ? &offset->GetLeaps(k) : nullptr;
}

// Finds places of a profile, inside the patches of the surface that is made of it, at which a vector vanishes and turns
// round.
class ProfileSearch {
 public:
  virtual ~ProfileSearch() = default;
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
            const double beside = kAtBorder * (high_ - low_);
            Search(from, leap - beside), from = leap + beside;
          }
      Search(from, high_);
    }
    return std::move(found_);
  }

 protected:
  ProfileSearch(const VekSurface& surface, int k, int dimension, int order)
      : surface_(surface), k_(k), dimension_(dimension), order_(order) {}
  // Coordinate d of the vector and of its derivative, from a jet of the surface.
  virtual VekMathInterval GetValue(int d, const VekMathInterval* jet) const = 0;
  virtual VekMathInterval GetSlope(int d, const VekMathInterval* jet) const = 0;
  virtual double GetNear() const = 0;  // which length of the vector is none

  const VekSurface& surface_;
  const int k_;  // the parameter along the profile
  double low_ = 0, high_ = 0;

 private:
  void Eval(double low, double high, VekMathInterval* jet) const {
    const VekMathInterval along(low, high), across(other_, other_);
    surface_.EvalJet(k_ == 0 ? patch_ : 1, k_ == 0 ? 1 : patch_, k_ == 0 ? along : across, k_ == 0 ? across : along,
                     order_, jet);
  }
  double GetLength(double at) const {
    VekMathInterval jet[18];
    Eval(at, at, jet);
    double square = 0;
    for (int d = 0; d < dimension_; ++d) square += std::pow(GetValue(d, jet).Middle(), 2);
    return std::sqrt(square);
  }
  void Search(double low, double high) {
    VekMathInterval jet[18], middleJet[18];
    Eval(low, high, jet), Eval(0.5 * (low + high), 0.5 * (low + high), middleJet);
    double least = 0, direction[3];
    for (int d = 0; d < dimension_; ++d) {
      const VekMathInterval slope = GetSlope(d, jet);
      // A profile that runs askew fills a wide box, however near it stays to a line.
      const double halfWay = 0.5 * (high - low) * std::max(std::fabs(slope.GetMin()), std::fabs(slope.GetMax()));
      if (!GetValue(d, jet).Contains(0, GetNear()) || !GetValue(d, middleJet).Contains(0, GetNear() + halfWay)) return;
      direction[d] = slope.Middle();
      least += std::min(direction[d] * slope.GetMin(), direction[d] * slope.GetMax());
    }
    if (least > 0) return AddTurn(low, high, direction);
    constexpr double kNarrowest = 1e-9;  // a vector that vanishes without turning round has no place here
    const auto isNone = [&](double share) { return GetLength(std::lerp(low, high, share)) <= GetNear(); };
    if (high - low <= kNarrowest * (high_ - low_) || (isNone(0) && isNone(0.31) && isNone(0.74) && isNone(1))) return;
    const double middle = 0.5 * (low + high);
    Search(low, middle), Search(middle, high);
  }
  // The vector changes steadily along a direction: it can vanish only where it turns round.
  void AddTurn(double low, double high, const double* direction) {
    VekMathInterval jet[18];
    const auto getHeight = [&](double place) {
      Eval(place, place, jet);
      double height = 0;
      for (int d = 0; d < dimension_; ++d) height += direction[d] * GetValue(d, jet).Middle();
      return height;
    };
    const double atLow = getHeight(low), atHigh = getHeight(high);
    if (atLow * atHigh > 0) return;
    const auto evaluate = [&](double place, double& height, double& speed) {
      height = getHeight(place), speed = 0;
      for (int d = 0; d < dimension_; ++d) speed += direction[d] * GetSlope(d, jet).Middle();
    };
    const double near = kAtBorder * (high_ - low_);
    const double at = VekPolishZero(evaluate, low, atLow, high, atHigh, 0.5 * (low + high), 0, near, 0);
    if (at > low_ + near && at < high_ - near && GetLength(at) <= GetNear() &&
        (found_.empty() || at > found_.back() + near))
      found_.push_back(at);
  }

  static constexpr double kAtBorder = 1e-12;  // of a patch
  const int dimension_, order_;
  int patch_ = 0;
  double other_ = 0;
  std::vector<double> found_;
};

// Where the profile of a turned surface, or of an offset of one, crosses the axis.
class AxisCrossings final : public ProfileSearch {
 public:
  AxisCrossings(const VekSurface& surface, const VekMathAxis& axis, int k)
      : ProfileSearch(surface, k, 2, 1), origin_(axis.GetOrigin()) {
    VekMathVector z;
    axis.GetDirections(across_[0], across_[1], z);
  }

 private:
  VekMathInterval GetAcross(int d, const VekMathInterval* x) const {
    return across_[d][0] * x[0] + across_[d][1] * x[1] + across_[d][2] * x[2];
  }
  VekMathInterval GetValue(int d, const VekMathInterval* jet) const override {
    const VekMathInterval away[3] = {jet[0] - origin_[0], jet[1] - origin_[1], jet[2] - origin_[2]};
    return GetAcross(d, away);
  }
  VekMathInterval GetSlope(int d, const VekMathInterval* jet) const override { return GetAcross(d, jet + 3 + 3 * k_); }
  // A profile that was drawn to the axis misses it by rounding.
  double GetNear() const override { return surface_.GetToleranceObject().Epsg(); }

  const VekMathPoint origin_;
  VekMathVector across_[2];
};

// Where a profile turns back in a cusp.
class Cusps final : public ProfileSearch {
 public:
  Cusps(const VekSurface& surface, int k) : ProfileSearch(surface, k, 3, 2) {}

 private:
  VekMathInterval GetValue(int d, const VekMathInterval* jet) const override { return jet[3 + 3 * k_ + d]; }
  VekMathInterval GetSlope(int d, const VekMathInterval* jet) const override { return 2 * jet[9 + 6 * k_ + d]; }
  double GetNear() const override { return surface_.GetToleranceObject().Epsg() / (high_ - low_); }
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

// The axis that a surface is turned about, and the parameter along its profile; -1 for other kinds.
int GetTurning(const VekSurface& surface, VekMathAxis& axis) {
  if (const auto* const offset = dynamic_cast<const VekProcOffsetSurface*>(&surface))
    return GetTurning(*offset->GetReferenceSurface(), axis);
  if (const auto* const turned = dynamic_cast<const VekRevolutionSurface*>(&surface))
    return IsSearchable(*turned->GetProfile()) ? (turned->GetAxis(axis), 0) : -1;
  if (const auto* const canonical = dynamic_cast<const VekCanonicalSurface*>(&surface))
    return canonical->GetAxis(axis), 1;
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
  return k == 0 && profile && IsSearchable(*profile) ? Cusps(surface, k).Run() : std::vector<double>();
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
