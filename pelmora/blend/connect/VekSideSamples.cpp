/*
 * Samples a surface as a grid of places, or a curve as a row of them, and answers questions about
 * planes by looking for changes of sign between neighbours and interpolating there. For a surface
 * the constructor also puts boxes around runs of cells into a tree, with which Cross skips cells
 * that the plane misses. FindPlanesThrough walks the places directly and needs no boxes.
 */
#include "VekSideSamples.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "VekMathIntervalND.h"
#include "VekSpinePlaces.h"

// Short arcs and patches get places of their own.
static std::vector<double> SpreadIn(const VekBlendSides& sides, int side, int k, const VekMathIntervalND& domain,
                                    const std::vector<int>& counts) {
  const int own = sides.GetParam(side) + k;
  return VekSpreadOverSide(sides[side], k, domain.GetInterval(own), counts[size_t(own)]);
}

VekSideSamples::VekSideSamples(const VekBlendSides& sides, int side, const VekMathIntervalND& domain,
                               const std::vector<int>& counts)
    : VekSideSamples(sides[side], SpreadIn(sides, side, 0, domain, counts),
                     sides[side].GetSurface() ? SpreadIn(sides, side, 1, domain, counts) : std::vector<double>()) {}

VekSideSamples::VekSideSamples(const VekBlendSide& own, const std::vector<double>& first,
                               const std::vector<double>& second) {
  if (own.GetSurface()) columns = static_cast<int>(second.size());
  places.reserve(first.size() * size_t(columns));
  // The place for first[r] and second[j] stands at r * columns + j; FindRuns and Cross rely on
  // this.
  for (const double row : first)
    for (int j = 0; j < columns; ++j) {
      Place place{{row, 0}, {}, {}};
      if (own.GetSurface()) {
        place.param[1] = second[size_t(j)];
        place.P = own.EvalPoint(place.param), place.N = own.EvalNormalToBlend(place.param);
      } else {
        VekMathVector c[2];
        own.EvalCurve(place.param[0], c, 1);
        place.P = c[0], place.N = c[1];
      }
      places.push_back(place);
    }
  if (own.GetSurface()) FindRuns();
}

void VekSideSamples::Run::Join(const Run& other) {
  low = {std::min(low.GetX(), other.low.GetX()), std::min(low.GetY(), other.low.GetY()),
         std::min(low.GetZ(), other.low.GetZ())};
  high = {std::max(high.GetX(), other.high.GetX()), std::max(high.GetY(), other.high.GetY()),
          std::max(high.GetZ(), other.high.GetZ())};
}

// Cross works out the cells of a run from its index alone, so the order of the runs must match its
// arithmetic. With 20 columns a row has 19 cells, in runs of 8, 8 and 3. The last row of places
// starts no runs, as it closes the cells before it.
void VekSideSamples::FindRuns() {
  const size_t row = size_t(columns);
  std::vector<Run> runs;
  for (size_t start = 0; start + row < places.size(); start += row)
    for (size_t first = 0; first + 1 < row; first += kRun) {
      runs.push_back({places[start + first].P, places[start + first].P});
      for (size_t k = first; k <= std::min(first + kRun, row - 1); ++k)
        for (const size_t corner : {start + k, start + row + k}) runs.back().Join({places[corner].P, places[corner].P});
    }
  runs_ = VekBoundTree<Run>(runs);
}

std::vector<VekSideSamples::Place> VekSideSamples::Cross(const VekMathVector& at, const VekMathVector& normal) const {
  constexpr size_t kUsual = 4;  // places for each step of a surface that is crossed from end to end
  std::vector<Place> found;
  found.reserve(kUsual * size_t(columns));
  const auto measure = [&](const VekMathVector& place) { return (place - at) * normal; };
  const auto add = [&](size_t i, double height, size_t j, double other) {
    // A height of 0 counts as above, so a curve that passes through the plane exactly at a place
    // is found in one of the two steps there. Different signs also keep the divisor from being 0:
    // heights of -1 and 3 give a part of 0.25.
    if ((height < 0) == (other < 0)) return;
    const Place &a = places[i], &b = places[j];
    const double part = height / (height - other);
    found.push_back({{std::lerp(a.param[0], b.param[0], part), std::lerp(a.param[1], b.param[1], part)},
                     a.P + (b.P - a.P) * part,
                     a.N + (b.N - a.N) * part});
  };
  // A curve needs at least two places here. An end that touches the plane from one side, with
  // heights 0 and 5 say, shows no change of sign and is added by itself; where the signs differ,
  // the loop over the steps finds it.
  if (columns == 1) {
    constexpr double kSame = 1e-6;  // parts of a step
    std::vector<double> heights;
    heights.reserve(places.size());
    for (const Place& place : places) heights.push_back(measure(place.P));
    // Rounding must neither put a ring's ends, which are one place, on different sides nor hide an end in the plane.
    const size_t last = places.size() - 1;
    if ((places[last].P - places[0].P).Norm() < kSame * (places[1].P - places[0].P).Norm())
      heights[last] = heights[0];
    else
      for (const auto& [end, next] : {std::pair(size_t{0}, size_t{1}), std::pair(last, last - 1)})
        if ((heights[end] < 0) == (heights[next] < 0) && std::fabs(heights[end]) < kSame * std::fabs(heights[next]))
          found.push_back(places[end]);
    for (size_t k = 1; k < places.size(); ++k) add(k - 1, heights[k - 1], k, heights[k]);
    return found;
  }
  const size_t row = size_t(columns), runsInRow = (row - 1 + kRun - 1) / kRun;
  // Corners of a box are measured as places are: rounding hides none.
  const bool isUp[3] = {normal.GetX() >= 0, normal.GetY() >= 0, normal.GetZ() >= 0};
  // Compares the box's lowest corner along the normal with its highest, counting 0 as above just
  // as `add` does.
  const auto isCrossed = [&](const Run& run) {
    const VekMathVector &a = run.low, &b = run.high;
    return measure({(isUp[0] ? a : b).GetX(), (isUp[1] ? a : b).GetY(), (isUp[2] ? a : b).GetZ()}) < 0 &&
           measure({(isUp[0] ? b : a).GetX(), (isUp[1] ? b : a).GetY(), (isUp[2] ? b : a).GetZ()}) >= 0;
  };
  runs_.VisitWhere(isCrossed, [&](size_t run) {
    // With 20 columns and 3 runs in a row, run 4 is the second of the second row: `first` is 8 and
    // `start` 28.
    const size_t first = run % runsInRow * kRun, start = run / runsInRow * row + first;
    const size_t count = std::min(kRun, row - 1 - first);
    double heights[2][kRun + 1];
    for (size_t k = 0; k <= count; ++k)
      heights[0][k] = measure(places[start + k].P), heights[1][k] = measure(places[start + row + k].P);
    for (size_t k = 0; k < count; ++k) {
      // The diagonal from low to high splits the cell into two triangles. Its crossing is added
      // for both, so places come in pairs, one pair for each triangle crossed.
      const size_t low = start + k, high = low + row + 1;
      const double below = heights[0][k], above = heights[1][k + 1];
      for (const auto& [corner, height] : {std::pair(low + 1, heights[0][k + 1]), std::pair(low + row, heights[1][k])})
        add(low, below, corner, height), add(corner, height, high, above), add(low, below, high, above);
    }
  });
  return found;
}

std::vector<double> VekSideSamples::FindPlanesThrough(const VekMathVector& place) const {
  std::vector<double> planes;
  for (size_t i = 1; i < places.size(); ++i) {
    const Place &a = places[i - 1], &b = places[i];
    // N is the derivative here, so these are distances from the normal planes times the speed.
    // With 3 before and -1 behind, the unknown lies three quarters along the step.
    const double before = (place - a.P) * a.N, behind = (place - b.P) * b.N;
    if ((before < 0) != (behind < 0)) planes.push_back(std::lerp(a.param[0], b.param[0], before / (before - behind)));
  }
  return planes;
}
