/*
 * Makes a track of two points, which suffice because the contacts of two planes run straight. The
 * line of the balls is clipped by the limits of each support; the overlap decides whether there is
 * a blend, and the reach of the bounded supports how long it is. A common edge, if given, sets the
 * direction.
 */
#include "VekConnectCanonicalPlnPlnCx2.h"

#include <algorithm>
#include <cmath>

#include "VekBlendSide.h"
#include "VekConstantFilletInitPlnPln.h"
#include "VekEdgeCurve.h"
#include "VekPlaneSide.h"

std::unique_ptr<VekConnectCanonicalSurSurCx2::Track> VekConnectCanonicalPlnPlnCx2::ComputeTrack() const {
  const VekBlendSide sides[2] = {VekBlendSide(supports_[0]), VekBlendSide(supports_[1])};
  const std::array<double, 2> heights = FindHeights(VekPlaneSide(sides[0]).normal * VekPlaneSide(sides[1]).normal);
  const VekConstantFilletInitPlnPln balls(sides[0], sides[1], heights[0], heights[1]);
  const VekConstantFilletInitPlnPln::Stretch first = balls.Clip(0, supports_[0].GetSurLimits()),
                                             second = balls.Clip(1, supports_[1].GetSurLimits());
  double ends[2] = {std::max(first.low, second.low), std::min(first.high, second.high)};
  // Written so that values that are not numbers are refused, too.
  if (!(ends[0] < ends[1])) return nullptr;
  // Stretches from 0 to 10 and from 4 to 15 overlap, so the track runs from 0 to 15. If one is
  // unbounded the other sets the ends.
  if (first.isBounded && second.isBounded)
    ends[0] = std::min(first.low, second.low), ends[1] = std::max(first.high, second.high);
  else if (first.isBounded || second.isBounded)
    ends[0] = (first.isBounded ? first : second).low, ends[1] = (first.isBounded ? first : second).high;

  // Along the common edge.
  double sense = 1, length = 0, tangent[4];
  if (commonEdge_) {
    const VekCrvLimits edge = commonEdge_->GetLimits();
    const VekMathVector way = commonEdge_->EvalPoint(edge.GetHigh()) - commonEdge_->EvalPoint(edge.GetLow());
    // The ends and the tangents must turn together, or the tangents would point against the track.
    if (way * balls.GetLine() < 0) sense = -1, std::swap(ends[0], ends[1]);
  }
  for (int k = 0; k < 4; ++k) length += balls.GetDirection()[k] * balls.GetDirection()[k];
  for (int k = 0; k < 4; ++k) tangent[k] = sense * balls.GetDirection()[k] / std::sqrt(length);
  auto track = std::make_unique<Track>(4);
  for (const double end : ends) {
    double x[4];
    balls.Eval(end, x);
    track->AddPointWithVector(x, tangent);
  }
  return track;
}
