/*
 * Finds the foot of a point on a curve by Newton steps on the slope of the squared distance, kept
 * between the bounds. A step that leads farther away is halved back towards the best place so far.
 * Where the curve almost stands still, places on both sides are tried instead.
 */
#include "VekFindFoot.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "VekCurve.h"

bool VekStandsStill(const VekMathVector& along, double length, double apart) {
  constexpr double kSlow = 1e-3;
  return along.Norm() * length <= kSlow * apart;
}

double VekFindFoot(const VekCurve& curve, const VekMathPoint& point, double guess, double low, double high,
                   double same) {
  if (low > high) std::swap(low, high);
  double at = std::clamp(guess, low, high), best = at, nearest = HUGE_VAL;
  constexpr int kMostSteps = 30;
  for (int i = 0; i < kMostSteps; ++i) {
    VekMathPoint there;
    VekMathVector along, bend;
    curve.Eval(curve.CreateParam(at), VekCrvEvalCommand::EvalUpToSecondDerivative, &there, &along, &bend);
    const double apart = point.DistanceTo(there);
    if (apart > nearest) {  // too far: over a bend, or beside a corner where the curve stands still
      at = 0.5 * (at + best);
      continue;
    }
    nearest = apart, best = at;
    if (apart <= same) break;
    if (!VekStandsStill(along, high - low, apart)) {
      const VekMathVector away = point - there;
      // A rise that is not positive would send the step towards a farthest place; the squared
      // speed alone keeps it going downhill.
      const double square = along.SquareNorm(), rise = square - away * bend,  // of the slope, halved
          step = away * along / (rise > 0 ? rise : square);
      if (!(square > 0)) break;
      at = std::clamp(at + step, low, high);
      if (at == best || std::fabs(step) * std::sqrt(square) <= same) return at;
      continue;
    }
    // The first nearer place on either side.
    constexpr double kShortest = 1e-12;
    // Tries half of the way to each bound, then a quarter and so on, until a place is nearer.
    for (double share = 0.5; at == best && share > kShortest; share *= 0.5)
      for (const double bound : {low, high})
        if (const double beside = std::lerp(best, bound, share);
            point.DistanceTo(curve.EvalPoint(curve.CreateParam(beside))) < apart)
          at = beside;
    if (at == best) break;
  }
  return best;
}
