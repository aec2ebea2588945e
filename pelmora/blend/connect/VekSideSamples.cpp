#include "VekSideSamples.h"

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
}

std::vector<VekSideSamples::Place> VekSideSamples::Cross(const VekMathVector& at, const VekMathVector& normal) const {
  std::vector<Place> found;
  std::vector<double> heights;
  heights.reserve(places.size());
  for (const Place& place : places) heights.push_back((place.P - at) * normal);
  constexpr double kSame = 1e-6;  // parts of a step
  if (columns == 1) {
    // Rounding must neither put a ring's ends, which are one place, on different sides nor hide an end in the plane.
    const size_t last = places.size() - 1;
    if ((places[last].P - places[0].P).Norm() < kSame * (places[1].P - places[0].P).Norm())
      heights[last] = heights[0];
    else
      for (const auto& [end, next] : {std::pair(size_t{0}, size_t{1}), std::pair(last, last - 1)})
        if ((heights[end] < 0) == (heights[next] < 0) && std::fabs(heights[end]) < kSame * std::fabs(heights[next]))
          found.push_back(places[end]);
  }
  const auto add = [&](size_t i, size_t j) {
    if ((heights[i] < 0) == (heights[j] < 0)) return;
    const Place &a = places[i], &b = places[j];
    const double part = heights[i] / (heights[i] - heights[j]);
    found.push_back({{std::lerp(a.param[0], b.param[0], part), std::lerp(a.param[1], b.param[1], part)},
                     a.P + (b.P - a.P) * part,
                     a.N + (b.N - a.N) * part});
  };
  const size_t row = size_t(columns);
  for (size_t k = 1; row == 1 && k < places.size(); ++k) add(k - 1, k);
  for (size_t start = 0; row > 1 && start + row < places.size(); start += row)
    for (size_t k = start; k + 1 < start + row; ++k) {
      const bool isBelow = heights[k] < 0;
      if ((heights[k + 1] < 0) == isBelow && (heights[k + row] < 0) == isBelow && (heights[k + row + 1] < 0) == isBelow)
        continue;  // most cells
      for (const size_t corner : {k + 1, k + row}) add(k, corner), add(corner, k + row + 1), add(k, k + row + 1);
    }
  return found;
}

std::vector<double> VekSideSamples::FindPlanesThrough(const VekMathVector& place) const {
  std::vector<double> planes;
  for (size_t i = 1; i < places.size(); ++i) {
    const Place &a = places[i - 1], &b = places[i];
    const double before = (place - a.P) * a.N, behind = (place - b.P) * b.N;
    if ((before < 0) != (behind < 0)) planes.push_back(std::lerp(a.param[0], b.param[0], before / (before - behind)));
  }
  return planes;
}
