#include "VekFindFoot.h"

#include <algorithm>
#include <cmath>

#include "VekCurve.h"

bool VekStandsStill(const VekMathVector& along, double length, double apart) {
  constexpr double kSlow = 1e-3;
  return along.Norm() * length <= kSlow * apart;
}

double VekFindFoot(const VekCurve& curve, const VekMathPoint& point, double guess, double low, double high,
                   double same) {
  double at = std::clamp(guess, low, high), best = at, nearest = HUGE_VAL;
  constexpr int kMostSteps = 30;
  for (int i = 0; i < kMostSteps; ++i) {
    VekMathPoint there;
    VekMathVector along;
    curve.Eval(curve.CreateParam(at), VekCrvEvalCommand::EvalUpToFirstDerivative, &there, &along);
    const double apart = point.DistanceTo(there);
    if (apart > nearest) {  // beside a corner where the curve stands still, the tangent leads too far
      at = 0.5 * (at + best);
      continue;
    }
    nearest = apart, best = at;
    if (apart <= same) break;
    if (!VekStandsStill(along, high - low, apart)) {
      const double speed = along.Norm(), way = (point - there) * along / speed;
      if (!(speed > 0)) break;
      at = std::clamp(at + way / speed, low, high);
      if (at == best || std::fabs(way) <= same) return at;
      continue;
    }
    // The first nearer place on either side.
    constexpr double kShortest = 1e-12;
    for (double share = 0.5; at == best && share > kShortest; share *= 0.5)
      for (const double bound : {low, high})
        if (const double beside = std::lerp(best, bound, share);
            point.DistanceTo(curve.EvalPoint(curve.CreateParam(beside))) < apart)
          at = beside;
    if (at == best) break;
  }
  return best;
}
