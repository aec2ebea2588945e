/*
 * Finds lines on a sampled surface along which its bend in a plane changes sign. Each sample gets
 * a bend for every plane through it; sign changes between neighbouring samples become places, and
 * places on the edges of one cell are joined. The line search given by the caller collects both
 * and makes the result.
 */
#include "VekTurnSearch.h"

#include <array>
#include <cmath>

std::vector<VekLineSearch::Unknowns> VekTurnSearch::Run(const VekSideSamples& surface, VekLineSearch& lines) const {
  const std::vector<VekSideSamples::Place>& places = surface.places;
  const size_t columns = size_t(surface.columns), rows = places.size() / columns, strides[2] = {columns, 1};
  struct Bend {
    double plane, value;
  };
  std::vector<std::vector<Bend>> bends;
  bends.reserve(places.size());
  for (const VekSideSamples::Place& place : places) {
    bends.emplace_back();
    for (const double plane : planes_(place.P)) bends.back().push_back({plane, bend_(place.param, plane)});
  }
  // Where the lines cross the edges of the cells between samples: from one sample to the next along both unknowns.
  using Range = std::array<size_t, 2>;
  std::vector<Range> onEdges(2 * places.size());
  for (size_t i = 0; i < places.size(); ++i)
    for (const size_t k : {0, 1}) {
      const size_t first = lines.GetNumberOfPlaces(), next = i + strides[k];
      const bool isLast = k == 0 ? i / columns + 1 == rows : i % columns + 1 == columns;
      for (size_t n = 0; n < bends[i].size() && !isLast; ++n)
        for (const Bend& behind : bends[next]) {
          const Bend& before = bends[i][n];
          if ((before.value < 0) == (behind.value < 0) || !lines.AreNear(before.plane, behind.plane)) continue;
          // Linear interpolation to the zero: bends 2 and -6 give 2 / 8 = 0.25 of the way. The
          // signs differ here, so the divisor is not 0.
          const double part = before.value / (before.value - behind.value);
          const double uv[2] = {std::lerp(places[i].param[0], places[next].param[0], part),
                                std::lerp(places[i].param[1], places[next].param[1], part)};
          lines.AddPlace(uv, std::lerp(before.plane, behind.plane, part));
        }
      // The numbers of the places on this edge, the end excluded; empty at the grid's last row or
      // column.
      onEdges[2 * i + k] = {first, lines.GetNumberOfPlaces()};
    }
  for (size_t i = 0; i + columns < places.size(); ++i) {
    if (i % columns + 1 == columns) continue;
    // The four edges of the cell whose first corner is i; two belong to i, the others to its
    // neighbours.
    const Range edges[4] = {onEdges[2 * i], onEdges[2 * i + 1], onEdges[2 * (i + 1)], onEdges[2 * (i + columns) + 1]};
    for (size_t a = 0; a < 4; ++a)
      for (size_t b = a + 1; b < 4; ++b)
        for (size_t p = edges[a][0]; p < edges[a][1]; ++p)
          for (size_t q = edges[b][0]; q < edges[b][1]; ++q) lines.Join(p, q);
  }
  return lines.Run();
}
