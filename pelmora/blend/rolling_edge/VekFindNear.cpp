#include "VekFindNear.h"

#include <algorithm>

#include "VekBlendSide.h"
#include "VekMathBox.h"
#include "VekPlane.h"
#include "VekSurface.h"

namespace {

// The directions of boxes. With the axes of a plane its boxes are as small as in a part that is not turned.
struct Axes {
  VekMathVector x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};
  bool areOwn = false;
  explicit Axes(const VekBlendSide& surface) {
    if (!dynamic_cast<const VekPlane*>(surface.GetSurface())) return;
    constexpr double kAnywhere[2] = {};
    VekBlendContact place;
    surface.Eval(kAnywhere, false, place);
    x = place.Pu / place.Pu.Norm(), z = place.N, y = z ^ x, areOwn = true;
  }
  VekMathPoint Locate(const VekMathVector& at) const { return VekMathPoint(at * x, at * y, at * z); }
};

// Bounds a curve between samples, provided that it leaves its chords by no more than their length.
VekMathBox GetBox(const VekBlendSide& curve, const VekMathInterval& range, const Axes& axes) {
  constexpr int kSamples = 32;
  VekMathBox box;
  VekMathPoint last;
  double longest = 0;
  for (int k = 0; k <= kSamples; ++k) {
    const double t = std::lerp(range.GetMin(), range.GetMax(), double(k) / kSamples);
    const VekMathPoint at = axes.Locate(curve.EvalPoint(&t));
    if (k > 0) longest = std::max(longest, at.DistanceTo(last));
    box.AddInside(at), last = at;
  }
  VekMathPoint low, high;
  box.GetLow(low), box.GetHigh(high);
  const VekMathVector around(longest, longest, longest);
  return VekMathBox(low - around, high + around);
}

VekMathBox GetBox(const VekBlendSide& side, const VekMathIntervalND& domain, const Axes& axes) {
  VekMathBox box;
  if (axes.areOwn) {
    for (const double u : {domain.GetMin(1), domain.GetMax(1)})
      for (const double v : {domain.GetMin(2), domain.GetMax(2)}) {
        const double corner[2] = {u, v};
        box.AddInside(axes.Locate(side.EvalPoint(corner)));
      }
    return box;
  }
  const VekSurface& surface = *side.GetSurface();
  surface.GetBoundingBox(
      VekSurLimits(domain.GetMin(1), domain.GetMin(2), domain.GetMax(1), domain.GetMax(2), surface.GetParamReference()),
      box);
  return box;
}

}  // namespace

bool VekFindNear(const VekBlendSide& curve, const VekBlendSide& surface, double distance, VekMathIntervalND& domain) {
  constexpr double kLargestPart = 0.25, kLeastPart = 0.05;  // of what is left of an unknown that is cut off at once
  constexpr int kMostRounds = 200;
  const Axes axes(surface);
  const auto getBox = [&](const VekMathIntervalND& of, int unknown) {
    return unknown == 0 ? GetBox(curve, of.GetInterval(0), axes) : GetBox(surface, of, axes);
  };
  VekMathBox boxes[2] = {getBox(domain, 0), getBox(domain, 1)};
  const auto isFar = [&](const VekMathBox& a, const VekMathBox& b) {
    return a.SquareDistanceTo(b) > distance * distance;
  };
  if (isFar(boxes[0], boxes[1])) return false;
  double share = kLargestPart;
  for (int round = 0; share > kLeastPart && round < kMostRounds; ++round) {
    bool isNarrower = false;
    for (int k = 0; k < 3; ++k)
      for (const bool atEnd : {false, true}) {
        const double low = domain.GetMin(k), high = domain.GetMax(k),
                     cut = atEnd ? high - share * (high - low) : low + share * (high - low);
        VekMathIntervalND part = domain;
        part.SetInterval(k, atEnd ? VekMathInterval(cut, high) : VekMathInterval(low, cut));
        if (!(low < high) || !isFar(getBox(part, k), boxes[k == 0])) continue;
        domain.SetInterval(k, atEnd ? VekMathInterval(low, cut) : VekMathInterval(cut, high));
        boxes[k != 0] = getBox(domain, k);
        isNarrower = true;
      }
    if (!isNarrower) share /= 2;
  }
  return true;
}
