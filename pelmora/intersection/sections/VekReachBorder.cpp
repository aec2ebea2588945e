/*
 * Picks from all curves of a section those that belong to given ones and those that lead on from
 * them. VekReachBorder first finds the curve nearest to the middle of each given one, then spreads
 * from curve to curve by GoesOn until no further one joins. The curves picked are moved out of the
 * list and keep its order.
 */
#include "VekReachBorder.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "VekSurSurPair.h"
#include "pelmora/intersection/VekSurSurResultCurve.h"

using Curves = VekSectionCurves::Curves;

// Whether a place is one from which a curve may go on in any direction.
static bool MayTurn(const VekSurSurPair& pair, const double* x) {
  return std::ranges::any_of(std::array{0, 1, 2, 3}, [&](int k) { return pair.IsPole(k, x[k]); });
}

// Whether two places lie on both sides of a crease.
static bool AreDivided(const VekSurSurPair& pair, const double* x, const double* y) {
  // A place right on the crease counts to its upper side.
  return std::ranges::any_of(pair.creases, [&](const VekCrease& crease) {
    return (x[crease.k] < crease.value) != (y[crease.k] < crease.value);
  });
}

static bool GoesOn(VekSurSurResultCurve& curve, VekSurSurResultCurve& next, int plane) {
  const VekSurSurPair& pair = curve.GetPair();
  double ends[2][4], others[2][4];
  curve.GetExtremities(ends[0], ends[1]), next.GetExtremities(others[0], others[1]);
  for (const int i : {0, 1})
    for (const int j : {0, 1}) {
      const double *const x = ends[i], *const y = others[j];
      if (!pair.IsSamePoint(x, y)) continue;
      // The same point with other parameters lies across a seam. There, at a pole and across a
      // crease, the directions needn't agree.
      if (!pair.IsSamePlace(x, y) || MayTurn(pair, x) || AreDivided(pair, x, y)) return true;
      constexpr double kStraightOn = 0.99;  // a cosine
      double out[4], in[4], dot = 0, squares[2] = {};
      curve.GetTangentAtExtremity(i == 0, out, true), next.GetTangentAtExtremity(j == 0, in, true);
      // Only the two parameters of the chosen surface count, each scaled by its speed.
      for (int k = 2 * plane; k < 2 * plane + 2; ++k) {
        const double a = out[k] * pair.speed[k], b = in[k] * pair.speed[k];
        dot += a * b, squares[0] += a * a, squares[1] += b * b;
      }
      // Two starts or two ends that meet have opposite tangents if the way leads straight on,
      // hence the sign.
      if ((i == j ? -dot : dot) > kStraightOn * std::sqrt(squares[0] * squares[1])) return true;
    }
  return false;
}

Curves VekReachBorder(Curves all, const Curves& given, int plane) {
  std::vector<size_t> held;
  const auto hold = [&](size_t i) {
    if (std::ranges::find(held, i) == held.end()) held.push_back(i);
  };
  for (const auto& curve : given) {
    double x[4], foot[4], least = HUGE_VAL;
    curve->GetMiddlePoint(x);
    size_t nearest = all.size();
    for (size_t i = 0; i < all.size(); ++i) {
      const double distance = all[i]->GetPair().FindFoot(*all[i]->GetDefinitionPoints(), x, foot);
      // If there are no curves, `nearest` stays at the size and nothing is held.
      if (distance < least) least = distance, nearest = i;
    }
    if (nearest < all.size()) hold(nearest);
  }
  // The list grows while it is walked, so curves found here are followed in turn. As none enters
  // twice, this ends.
  for (size_t k = 0; k < held.size(); ++k)
    for (size_t i = 0; i < all.size(); ++i)
      if (GoesOn(*all[held[k]], *all[i], plane)) hold(i);
  std::ranges::sort(held);
  Curves reaching;
  // Each rank is held once, so no curve is moved twice.
  for (const size_t i : held) reaching.push_back(std::move(all[i]));
  return reaching;
}
