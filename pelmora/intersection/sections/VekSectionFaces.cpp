#include "VekSectionFaces.h"

#include <cmath>

#include "VekSectionCurves.h"
#include "VekSurSurPair.h"
#include "pelmora/intersection/VekSurSurResultCurve.h"

using Place = VekHeightPatches::Place;

bool VekSectionFaces::Make(std::vector<Face>& faces) const {
  for (const auto& line : section_.GetLines())
    if (line.kind == VekSectionBySigns::RegionBorder && !MakeFace(line, faces.emplace_back())) return false;
  return true;
}

bool VekSectionFaces::MakeFace(const VekSectionBySigns::Line& border, Face& face) const {
  const VekHeightPatches& heights = section_.GetHeights();
  const std::vector<Place>& x = border.places;
  const size_t n = x.size() - 1;
  double area = 0;
  for (size_t i = 0; i < n; ++i) area += x[i][0] * x[i + 1][1] - x[i + 1][0] * x[i][1];
  face.isHole = area < 0;
  const auto getFixed = [&](size_t i) { return x[i % n][0] == x[i % n + 1][0] ? size_t(0) : size_t(1); };
  size_t corner = 0;
  while (getFixed(corner) == getFixed(corner + n - 1)) ++corner;
  for (size_t i = corner; i < corner + n;) {
    const size_t k = getFixed(i);
    size_t end = i + 1;
    while (end < corner + n && getFixed(end) == k) ++end;
    const Place &from = x[i % n], &to = x[end % n], middle{0.5 * (from[0] + to[0]), 0.5 * (from[1] + to[1])};
    if (heights.GetLength(from, middle) + heights.GetLength(middle, to) <= pair_.resolution) {  // a pole
      i = end;
      continue;
    }
    auto edge = curves_.MakeStraight(from, to);
    if (!edge) return false;
    double ends[2][4];
    edge->GetExtremities(ends[0], ends[1]);
    const size_t along = static_cast<size_t>(2 - 2 * plane_) + 1 - k;
    const double wanted = heights.GetParams(to)[1 - k] - heights.GetParams(from)[1 - k],
                 found = ends[1][along] - ends[0][along];
    constexpr double kWhole = 0.999, kBeside = 1e-3;
    if (std::abs(found) < kWhole * std::abs(wanted)) return false;
    face.senses.push_back((found > 0) == (wanted > 0) ? 1 : -1);
    face.edges.push_back(std::move(edge));
    Place inside = middle;
    inside[k] += (wanted > 0) == (k == 0) ? -kBeside : kBeside;
    face.isLeftInside[static_cast<size_t>(plane_)] = curves_.IsAlike(inside);
    i = end;
  }
  return true;
}
