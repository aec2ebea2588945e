#include "VekFindTips.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "VekCanonicalSurface.h"
#include "VekMathInterval.h"
#include "VekProcOffsetSurface.h"
#include "VekProcSurface.h"
#include "VekRevolutionSurface.h"
#include "VekTolerance.h"

namespace {

// Of an offset, the tips of its base.
const std::vector<double>* GetLeaps(const VekSurface& basic, int k) {
  const auto* const offset = dynamic_cast<const VekProcOffsetSurface*>(&basic);
  return offset ? &offset->GetLeaps(k) : nullptr;
}

// Finds where the profile of a turned surface, or of an offset of one, crosses the axis inside its patches.
class AxisCrossings {
 public:
  // The profile runs along parameter k.
  AxisCrossings(const VekSurface& surface, const VekMathAxis& axis, int k) : surface_(surface), axis_(axis), k_(k) {
    VekMathVector z;
    axis_.GetDirections(across_[0], across_[1], z);
    double ends[4];
    surface.GetMaxLimits().GetExtremities(ends[0], ends[1], ends[2], ends[3]);
    other_ = ends[1 - k];
    const VekSurParamReference& reference = *surface.GetParamReference();
    const VekSurPatchAxis* const patches = k == 0 ? reference.GetAxisU() : reference.GetAxisV();
    const int first = patches ? patches->first : 1, last = patches ? patches->GetLast() : 1;
    for (patch_ = first; patch_ <= last; ++patch_) {
      low_ = patch_ == first ? ends[k] : patches->GetLow(patch_);
      high_ = patch_ == last ? ends[k + 2] : patches->GetLow(patch_ + 1);
      double from = low_;
      if (const std::vector<double>* const leaps = GetLeaps(surface, k))
        for (const double leap : *leaps)
          if (leap > from && leap < high_) Search(from, leap), from = leap;
      Search(from, high_);
    }
  }
  std::vector<double> found;

 private:
  template <class T>
  void Eval(const T& at, const T& other, T* jet) const {
    surface_.EvalJet(k_ == 0 ? patch_ : 1, k_ == 0 ? 1 : patch_, k_ == 0 ? at : other, k_ == 0 ? other : at, 1, jet);
    for (int c = 0; c < 3; ++c) jet[c] = jet[c] - axis_.GetOrigin()[c];
  }
  // Of a point or a derivative, along a direction across the axis.
  template <class T>
  T GetAcross(int d, const T* x) const {
    return across_[d][0] * x[0] + across_[d][1] * x[1] + across_[d][2] * x[2];
  }
  void Search(double low, double high) {
    VekMathInterval jet[9], slope[2];
    Eval(VekMathInterval(low, high), VekMathInterval(other_, other_), jet);
    double least = 0;
    for (int d = 0; d < 2; ++d) {
      if (!GetAcross(d, jet).Contains(0, GetNear())) return;
      slope[d] = GetAcross(d, jet + 3 + 3 * k_);
      const double middle = slope[d].Middle();
      least += std::min(middle * slope[d].GetMin(), middle * slope[d].GetMax());
    }
    if (least > 0) return AddCrossing(low, high, slope[0].Middle(), slope[1].Middle());
    constexpr double kNarrowest = 1e-9;  // a profile that touches the axis, or runs along it, has no tip there
    if (high - low <= kNarrowest * (high_ - low_) || RunsAlongAxis(low, high)) return;
    const double middle = 0.5 * (low + high);
    Search(low, middle), Search(middle, high);
  }
  // The profile moves steadily along a direction across the axis: it can meet that only where it passes it.
  void AddCrossing(double low, double high, double a, double b) {
    double at = 0.5 * (low + high), jet[9];
    for (int step = 0; step < 30; ++step) {
      Eval(at, other_, jet);
      const double height = a * GetAcross(0, jet) + b * GetAcross(1, jet),
                   speed = a * GetAcross(0, jet + 3 + 3 * k_) + b * GetAcross(1, jet + 3 + 3 * k_);
      const double next = std::clamp(at - height / speed, low, high);
      if (next == at) break;
      at = next;
    }
    Eval(at, other_, jet);
    constexpr double kAtBorder = 1e-12;
    const double near = kAtBorder * (high_ - low_);
    if (at > low_ + near && at < high_ - near && std::hypot(GetAcross(0, jet), GetAcross(1, jet)) <= GetNear() &&
        (found.empty() || at > found.back() + near))
      found.push_back(at);
  }
  bool RunsAlongAxis(double low, double high) const {
    for (const double share : {0., 0.31, 0.74, 1.}) {
      double jet[9];
      Eval(std::lerp(low, high, share), other_, jet);
      if (std::hypot(GetAcross(0, jet), GetAcross(1, jet)) > GetNear()) return false;
    }
    return true;
  }
  // A profile that was drawn to the axis misses it by rounding.
  double GetNear() const { return surface_.GetToleranceObject().Epsg(); }

  const VekSurface& surface_;
  const VekMathAxis axis_;
  const int k_;
  VekMathVector across_[2];
  int patch_ = 0;
  double other_, low_ = 0, high_ = 0;
};

// The axis that a surface is turned about, and the parameter along its profile; -1 for other kinds.
int GetTurning(const VekSurface& surface, VekMathAxis& axis) {
  if (const auto* const offset = dynamic_cast<const VekProcOffsetSurface*>(&surface))
    return GetTurning(*offset->GetReferenceSurface(), axis);
  if (const auto* const turned = dynamic_cast<const VekRevolutionSurface*>(&surface)) return turned->GetAxis(axis), 0;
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
  return GetTurning(*basic, axis) == k ? AxisCrossings(*basic, axis, k).found : std::vector<double>();
}

std::vector<double> VekFindLeaps(const VekSurface& surface, int k) {
  const VekSurface* const basic = surface.GetBasicSurface();
  if (const auto* const image = dynamic_cast<const VekProcSurface*>(basic); image && image->GetKind() == 1)
    return VekFindLeaps(*image->GetSupport(), k);
  std::vector<double> found;
  if (const std::vector<double>* const leaps = GetLeaps(*basic, k); leaps && !leaps->empty()) {
    // The base may end at its tip, as a dome does. Then the offset ends there, too.
    const VekSurface& base = *static_cast<const VekProcOffsetSurface*>(basic)->GetReferenceSurface();
    const double near = base.GetToleranceObject().Epsg();
    double ends[4];
    base.GetLimits().GetExtremities(ends[0], ends[1], ends[2], ends[3]);
    std::copy_if(leaps->begin(), leaps->end(), std::back_inserter(found),
                 [&](double leap) { return std::fabs(leap - ends[k]) > near && std::fabs(leap - ends[k + 2]) > near; });
  }
  return found;
}
