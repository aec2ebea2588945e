// Cells over which the distance hardly changes: they have one place for all.

#include <algorithm>
#include <cmath>

#include "VekMathInterval.h"
#include "VekPtSurSearch.h"
#include "VekSurface.h"

std::vector<VekTouchingCells::Cell> VekPtSurSearch::GetCells(const std::vector<Flat>& flats) {
  std::vector<VekTouchingCells::Cell> cells;
  for (const Flat& flat : flats) cells.push_back({{flat.low[0], flat.low[1]}, {flat.high[0], flat.high[1]}});
  return cells;
}

// One place for each group of flat cells that touch, unless the distance rises between them: then there is one on
// either side.
void VekPtSurSearch::AddFlat(std::vector<Flat>& flats) {
  std::sort(flats.begin(), flats.end(),
            [](const Flat& a, const Flat& b) { return a.place.squareDistance < b.place.squareDistance; });
  const double same = GetAllowance();  // no cell is known better
  const auto rise = [&](size_t from, size_t to) {
    return std::sqrt(flats[to].place.squareDistance) - std::sqrt(flats[from].place.squareDistance);
  };
  std::vector<size_t> lower(flats.size());  // leads to the lowest cell of the group
  const auto getLowest = [&](size_t k) {
    while (lower[k] != k) k = lower[k];
    return k;
  };
  const VekTouchingCells cells(GetCells(flats));
  for (size_t k = 0; k < flats.size(); ++k) {
    lower[k] = k;
    for (const size_t other : cells.Find(k)) {
      if (other >= k) break;
      const auto [low, high] = std::minmax({getLowest(k), getLowest(other)});
      if (rise(high, k) <= same) lower[high] = low;
    }
  }
  std::vector<size_t> flattest(flats.size());
  for (size_t k = 0; k < flats.size(); ++k) {
    const size_t lowest = getLowest(k);
    if (lowest == k || (rise(lowest, k) <= same && flats[k].slope < flats[flattest[lowest]].slope))
      flattest[lowest] = k;
  }
  VekPtSurPlace lowest;
  lowest.squareDistance = HUGE_VAL;
  for (size_t k = 0; k < flats.size(); ++k) {
    if (lower[k] != k) continue;
    VekPtSurPlace place = flats[flattest[k]].place;
    double at[3];
    surface_.EvalJet(place.patch[0], place.patch[1], place.at[0], place.at[1], 0, at);
    place.squareDistance = VekMathPoint(at).SquareDistanceTo(point_);
    VekPtSurPlace end = place;
    const bool isEnd = Descend(limitLow_, limitHigh_, false, end);
    // Where the way down is long, or leads on across a seam, its end is found elsewhere.
    const bool endsHere = isEnd && std::sqrt(end.squareDistance) >= std::sqrt(place.squareDistance) - 10 * epsilon_;
    if (endsHere) place = end;
    VekPtSurPlace beyond = place;
    if (!GoesOnAcrossSeam(beyond) && (expands_ ? GetSteepness(place) <= 1e-11 : endsHere))
      places_.push_back(place);
    else if (expands_ && place.squareDistance < lowest.squareDistance)
      lowest = place;
  }
  // So near a centre of curvature the descent is lost in rounding. The lowest place counts only when all others are
  // farther away.
  if (std::all_of(places_.begin(), places_.end(),
                  [&](const VekPtSurPlace& place) { return lowest.squareDistance < place.squareDistance; }) &&
      lowest.squareDistance < HUGE_VAL)
    places_.push_back(lowest);
}
