/*
 * Tells images that stand still on the surface, or run on while the curve stands still, from
 * ordinary branches. The tests on pieces compare their length on the curve with that on the
 * surface, or ask the pair whether fixed surface coordinates are a foot at other values of w.
 * VekTakeStands works on the starts of marches instead: it gathers stands, lets DropLeaning thin
 * them out, and only then deletes the starts that they cover.
 */
#include "VekStandingImages.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "VekHoldsBetween.h"

static constexpr int kShort = 10;  // resolutions: an image may go astray for so long

bool VekIsSweep(const VekProjectionPair& pair, const VekMathSetOfPointsNDWithVectors& piece) {
  constexpr double kFast = 10;  // times the speed of the curve
  const int last = piece.GetNumberOfPoints() - 1;
  const double way = pair.GetLengthOnCurve(piece[0], piece[last]);
  if (way > kShort * pair.resolution || pair.GetLengthOnSurface(piece[0], piece[last]) <= kFast * way) return false;
  const auto areFeetOf = [&](double w) {
    for (const int i : {0, last / 2, last}) {
      const double x[3] = {piece[i][0], piece[i][1], w};
      if (!pair.IsFoot(x)) return false;
    }
    return true;
  };
  // Tries 21 places of the curve, at most about half a resolution apart since the way is no longer
  // than 10. The w that the three feet share need not be that of either end.
  for (int i = 0; i <= 2 * kShort; ++i)
    if (areFeetOf(std::lerp(piece[0][2], piece[last][2], i / (2. * kShort)))) return true;
  return false;
}

void VekJoinOverTurns(const VekProjectionPair& pair, std::vector<VekProjectionTrack>& pieces) {
  constexpr double kNear = 0.5;  // of the distance: round an axis the feet of one place go much farther
  for (size_t i = 1; i + 1 < pieces.size(); ++i) {
    const VekMathSetOfPointsNDWithVectors& back = *pieces[i];
    const double *from = back[0], *to = back[back.GetNumberOfPoints() - 1];
    if (pair.GetLengthOnSurface(from, to) > kNear * pair.GetDistance(from) || !VekIsSweep(pair, back)) continue;
    VekProjectionTrack *low = &pieces[i - 1], *high = &pieces[i + 1];
    if ((**low)[0][2] > (**high)[0][2]) std::swap(low, high);
    // With low over 0 to 5, back over 4.9 to 5 and high over 4.9 to 10, the cuts keep 0 to 4.9 and
    // 5 to 10, so w still rises in the joined track.
    VekProjectionTrack whole = VekCutTrack(pair, *low, (**low)[0][2], from[2]);
    const VekProjectionTrack rest = VekCutTrack(pair, *high, to[2], (**high)[(*high)->GetNumberOfPoints() - 1][2]);
    if (!whole || !rest) continue;
    whole->AddSet(*rest, 0);
    pieces[i - 1] = std::move(whole);
    // This ends the life of `back`, `from` and `to`, so both cuts must come before it. Stepping
    // back then tries the joined piece again with the two that follow it now.
    pieces.erase(pieces.begin() + static_cast<std::ptrdiff_t>(i), pieces.begin() + static_cast<std::ptrdiff_t>(i) + 2);
    --i;
  }
}

bool VekIsOnSweep(const VekProjectionPair& pair, const double* x) {
  constexpr double kStill = 1e-3;  // of the way on the surface
  double tangent[3];
  // The speeds turn the parts of the tangent into lengths: for 1000 on the surface the curve may
  // move by 1 at most.
  return pair.GetTangent(x, tangent) &&
         std::fabs(tangent[2]) * pair.speed[2] <=
             kStill * std::hypot(tangent[0] * pair.speed[0], tangent[1] * pair.speed[1]) &&
         pair.HasManyFeet(x);
}

bool VekIsPlace(const VekProjectionPair& pair, const VekMathSetOfPointsNDWithVectors& piece) {
  const int last = piece.GetNumberOfPoints() - 1;
  const bool comesBack = std::max(pair.GetLengthOnSurface(piece[0], piece[last]),
                                  pair.GetLengthOnCurve(piece[0], piece[last])) <= pair.resolution;
  double extent = 0;
  // The farthest point counts, not the last: a piece that goes 8 resolutions out and comes back is
  // a place, one that ends 3 away is not.
  for (int i = 0; i <= last; ++i) extent = std::max(extent, pair.GetLengthOnSurface(piece[0], piece[i]));
  return extent <= (comesBack ? kShort : 1) * pair.resolution;
}

const double* VekFindStand(const VekProjectionPair& pair, const VekMathSetOfPointsNDWithVectors& piece) {
  const int last = piece.GetNumberOfPoints() - 1;
  if (pair.GetLengthOnCurve(piece[0], piece[last]) <= kShort * pair.resolution) return nullptr;
  constexpr double kInside = 1e-6;  // of the way: at its end it may be at the foot of a wall, whose normal is another
  // Holds the foot of the first, middle or last point fixed while w runs over the whole piece. The
  // first that remains a foot at all points and between them is returned, as a pointer into the
  // piece.
  for (const int own : {0, last / 2, last}) {
    const auto isUprightAt = [&, middle = piece[last / 2]](double w) {
      const double x[3] = {std::lerp(piece[own][0], middle[0], kInside), std::lerp(piece[own][1], middle[1], kInside),
                           w};
      return pair.IsFoot(x);
    };
    bool isStand = isUprightAt(piece[0][2]);
    for (int i = 1; i <= last && isStand; ++i)
      isStand = isUprightAt(piece[i][2]) && VekHoldsBetween([&](double share) {
                  return isUprightAt(std::lerp(piece[i - 1][2], piece[i][2], share));
                });
    if (isStand) return piece[own];
  }
  return nullptr;
}

// Removes what only looks like a stand: the short arcs of a curve that leans a little may each stay within the
// resolution of one normal, but the foot moves on from arc to arc.
static void DropLeaning(const VekProjectionPair& pair, std::vector<VekProjectionPair::Stand>& stands) {
  struct Chain {  // of arcs that follow each other, with feet beside each other
    double low, high;
    VekMathPoint first, last;
    double drift = 0;
  };
  const double same = 2 * pair.resolution;
  std::sort(stands.begin(), stands.end(), [](const auto& a, const auto& b) { return a.low < b.low; });
  std::vector<Chain> chains;
  std::vector<size_t> chainOf;
  for (const VekProjectionPair::Stand& stand : stands) {
    const VekMathPoint foot = pair.EvalFoot(stand.place);
    const auto found = std::find_if(chains.begin(), chains.end(), [&](const Chain& chain) {
      return chain.high == stand.low && chain.last.DistanceTo(foot) <= same;
    });
    // For a new chain this is the old count of chains, which becomes its index. It is taken before
    // push_back, which makes `found` invalid.
    chainOf.push_back(static_cast<size_t>(found - chains.begin()));
    if (found == chains.end()) chains.push_back({stand.low, stand.high, foot, foot});
    Chain& chain = chains[chainOf.back()];
    chain.high = stand.high, chain.last = foot;
    // Measured from the first foot, as small steps add up: ten arcs that each move the foot by 1
    // resolution pass the test above, but reach a drift of 9.
    chain.drift = std::max(chain.drift, chain.first.DistanceTo(foot));
  }
  constexpr double kUpright = 0.1;  // of the mean slope: an arc that does stand, among others that lean
  std::vector<VekProjectionPair::Stand> kept;
  for (size_t i = 0; i < stands.size(); ++i) {
    const Chain& chain = chains[chainOf[i]];
    const double slope = stands[i].miss / (stands[i].high - stands[i].low),
                 mean = chain.drift / (chain.high - chain.low);
    // Ten such arcs of length 1 have a mean slope of 0.9 resolutions, so one of them is kept only
    // if its miss is at most 0.09.
    if (chain.drift <= same || slope <= kUpright * mean) kept.push_back(stands[i]);
  }
  stands = std::move(kept);
}

std::vector<VekProjectionPair::Stand> VekTakeStands(const VekProjectionPair& pair,
                                                    std::initializer_list<std::vector<VekProjectionPlace>*> starts) {
  std::vector<VekProjectionPair::Stand> stands;
  const auto isOn = [&](const double* x, const VekProjectionPair::Stand& stand) {
    return x[2] >= stand.low && x[2] <= stand.high &&
           pair.EvalFoot(x).DistanceTo(pair.EvalFoot(stand.place)) <= 2 * pair.resolution;
  };
  for (const std::vector<VekProjectionPlace>* const list : starts)
    for (const VekProjectionPlace& start : *list) {
      const std::optional<VekProjectionPair::Stand> stand = pair.FindStand(start.x);
      if (!stand) continue;
      // Several starts may lie on one arc: the stand with the smallest miss is kept for it.
      const auto same =
          std::find_if(stands.begin(), stands.end(), [&](const auto& known) { return isOn(start.x, known); });
      if (same == stands.end())
        stands.push_back(*stand);
      else if (stand->miss < same->miss)
        *same = *stand;
    }
  // Leaning arcs go first, so that they do not take starts out of the lists. Removal waits until
  // all lists are searched, as a stand found from one may cover starts of another.
  DropLeaning(pair, stands);
  for (std::vector<VekProjectionPlace>* const list : starts)
    std::erase_if(*list, [&](const VekProjectionPlace& start) {
      return std::any_of(stands.begin(), stands.end(), [&](const auto& stand) {
        return isOn(start.x, stand) ||
               (start.x[2] >= stand.low && start.x[2] <= stand.high && pair.HasManyFeet(start.x));
      });
    });
  return stands;
}
