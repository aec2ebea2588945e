// Distances of curves from imported cylinders, cones, balls and rings: those from the exact shapes.

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekCurve.h"
#include "VekDistanceCrvSurCx2.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/intersection/VekShapeTwin.h"

// False for all other surfaces.
bool VekDistanceCrvSurCx2::SearchTwin() {
  const double resolution = GetModelTolerance().Resolution();
  // Start pairs given by the caller are in the parameters of the imported surface, so they rule
  // out this way.
  if (!inits_.empty()) return false;
  const std::unique_ptr<VekShapeTwin> twin = VekShapeTwin::Find(GetFactory(), *surface_, surLimits_, *curve_);
  if (!twin) return false;
  VekDistanceCrvSurCx2 search(GetFactory(), configuration_.Get(), curve_, twin->Get(), type_);
  search.SetLimits(crvLimits_);
  // The bound is widened because the exact shape may lie slightly off the imported one. With a
  // square bound of 25 and a resolution of 0.001, the inner search goes up to 5.002. The true
  // bound is applied again before `AddSolution`.
  if (hasBound_) search.SetMaxDistance(std::sqrt(squareBound_) + 2 * resolution);
  search.RunOperator();
  searched_ = surLimits_;
  FindCreases();
  for (const Solution& solution : search.solutions_) {
    double onTwin[2];
    solution.uv.GetParams(onTwin[0], onTwin[1]);
    VekCrvSurPair pair{{solution.w.GetParam(), 0, 0}, 0};
    // Fills in u and v, which follow w in `wuv`.
    twin->Translate(onTwin, pair.wuv + 1);
    const auto onCurve = [&](const VekCrvSurPair& some) { return curve_->EvalPoint(curve_->CreateParam(some.wuv[0])); };
    const auto onSurface = [&](const VekCrvSurPair& some) {
      return surface_->EvalPoint(surface_->CreateParam(some.wuv[1], some.wuv[2]));
    };
    pair.squareDistance = onCurve(pair).SquareDistanceTo(onSurface(pair));
    // Rounding moves the places a little, except where others are as good.
    VekCrvSurPair moved = pair;
    Descend(moved);
    const double way = std::max(onCurve(pair).DistanceTo(onCurve(moved)), onSurface(pair).DistanceTo(onSurface(moved)));
    const bool meet = WantsLeast() && moved.squareDistance <= GetModelTolerance().SquareEpsg();
    // The refined place is taken if neither end moved farther than the resolution, so `Descend`
    // can't slide off to another solution. When the least distance is wanted and the two now meet,
    // a longer way is accepted too.
    if (way <= resolution || meet) pair = moved;
    if (!hasBound_ || pair.squareDistance <= squareBound_) AddSolution(pair);
  }
  for (const Solution& solution : solutions_) bestSquare_ = std::min(bestSquare_, solution.squareDistance);
  diagnostic_ = search.diagnostic_;
  return true;
}
