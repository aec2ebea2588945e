// Decides whether every way of a curve over the surfaces has to go about as far as one that is known.

#include <cmath>

#include "VekCurve.h"
#include "VekLaidImage.h"
#include "VekLayDownPath.h"
#include "VekMultiSurface.h"
#include "VekNearPart.h"
#include "VekPCurve.h"
#include "VekSurface.h"

// Where valleys part the surface, every way from the start of the curve to its end crosses them.
bool VekLayDownPath::MeetsBarrier(const std::vector<VekLaidStretch>& way, double distance) {
  if (way.empty() || distance <= 2 * resolution_ || TurnsBack(way)) return false;
  constexpr double kMargin = 0.01;
  VekNearPart near(*surfaces_, nearest_.GetBoxes(), isClosed_, *curve_, limits_, distance - resolution_,
                   kMargin * distance);
  return !near.MayJoin(EvalCurve(limits_.GetLowParam()), EvalCurve(limits_.GetHighParam()));
}

// Where the surface runs through itself, as a loop does, a way can leave out the loop. The one that runs all along it
// turns back there.
bool VekLayDownPath::TurnsBack(const std::vector<VekLaidStretch>& way) {
  constexpr int kSteps = 16;
  const VekMathVector ahead = way.back().ends[1] - way.front().ends[0];
  VekMathPoint last = way.front().ends[0];
  for (VekLaidStretch stretch : way) {
    VekSurLimits unused;
    const VekSurface* const surface = surfaces_->GetSurface(stretch.iu, stretch.iv, unused);
    const VekPCurve* const image = stretch.projection && MakeImage(stretch) ? stretch.image->Get() : nullptr;
    for (int i = 0; i <= kSteps; ++i) {
      const double share = i / double{kSteps};
      VekCrvParam at;
      if (image) at.SetParam(share, image->GetLimits());
      const VekMathPoint next =
          image ? image->EvalPoint(at)
                : surface->EvalPoint(surface->CreateParam(std::lerp(stretch.uv[0][0], stretch.uv[1][0], share),
                                                          std::lerp(stretch.uv[0][1], stretch.uv[1][1], share)));
      if ((next - last) * ahead < -resolution_ * ahead.Norm()) return true;
      last = next;
    }
  }
  return false;
}
