/*
 * Adds up the areas of a clash's regions so that tests can compare them with areas found by other
 * means. The outer function walks the regions, owns each one it gets and passes it to the inner
 * one, which samples the border pieces, chains them end to end and takes the area of that polygon.
 * A NaN from one region makes the whole sum NaN.
 */
#pragma once

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

#include "PolygonOverlay.h"
#include "VekClash2DClashRegionImp.h"
#include "VekClashEdge.h"
#include "pelmora/clash/VekClash2D.h"

// Of the outline of a region, whose pieces follow each other. NaN when they do not.
inline double GetRegionArea(const VekClash2DClashRegionImp& region) {
  std::vector<Polygon> pieces;
  for (const VekClash2DClashRegionImp::BorderPiece& one : region.GetBorders()) {
    if (one.isOfBoth) continue;
    // One step gives both ends of an L piece; 300 steps give 301 points of any other.
    const int n = one.letter == 'L' ? 1 : 300;
    Polygon& piece = pieces.emplace_back();
    for (int i = 0; i <= n; ++i) piece.push_back(one.edge->EvalPoint2D(one.low + i * (one.high - one.low) / n));
  }
  const auto getGap = [](const VekMathPoint2D& p, const Polygon& piece) {
    return std::min(p.DistanceTo(piece.front()), p.DistanceTo(piece.back()));
  };
  // The index is 0 or 1: a lone piece is compared with itself, both gaps are 0, and it keeps its
  // direction. Otherwise the first piece is turned to end nearer to the second.
  const Polygon& second = pieces[pieces.size() > 1];
  if (getGap(pieces[0].front(), second) < getGap(pieces[0].back(), second))
    std::reverse(pieces[0].begin(), pieces[0].end());
  Polygon outline;
  for (Polygon& piece : pieces) {
    if (!outline.empty() && outline.back().DistanceTo(piece.back()) < outline.back().DistanceTo(piece.front()))
      std::reverse(piece.begin(), piece.end());
    constexpr double kSame = 5e-3;  // meetings this close are one node
    if (!outline.empty() && outline.back().DistanceTo(piece.front()) > kSame) return NAN;
    outline.insert(outline.end(), piece.begin(), piece.end());
  }
  return std::fabs(PolygonOverlay::GetArea(outline));
}

// Of all regions but those where outlines only abut, with their number.
inline double GetRegionArea(VekClash2D& clash, int& areas) {
  double area = 0;
  areas = 0;
  for (clash.BeginningRegion(); clash.NextRegion();) {
    VekClash2DClashRegion* region = nullptr;
    if (!clash.GetRegion(region)) return NAN;
    const std::unique_ptr<VekClash2DClashRegion> own(region);
    if (region->GetKind() == VekClash2DClashRegionImp::Coincidence) continue;
    area += GetRegionArea(static_cast<const VekClash2DClashRegionImp&>(*region));
    ++areas;
  }
  return area;
}
