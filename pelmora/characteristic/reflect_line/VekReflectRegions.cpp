/*
 * Tells whether a track stays within the rectangles of parameters that have the wanted angle
 * everywhere, and draws the outline of their union. The first check goes through the track's
 * points one by one. The outline comes from a grid through all borders of the rectangles: a
 * stretch of a grid line belongs to it where just one of the two cells beside it is covered.
 */
#include "VekReflectRegions.h"

#include <algorithm>
#include <cmath>

bool VekReflectRegions::Contains(const VekMathSetOfPointsNDWithVectors& track) const {
  for (int i = 0; i < track.GetNumberOfPoints(); ++i) {
    const auto isNear = [&](const VekMathIntervalND& part) {
      for (int k = 0; k < 2; ++k) {
        // A length in space, divided by the speed, is a step of the unknown: 0.01 at speed 2 gives
        // 0.005.
        const double margin = plane->resolution / plane->speed[k], x = track[i][k];
        if (x < part.GetMin(k) - margin || x > part.GetMax(k) + margin) return false;
      }
      return true;
    };
    // Each point may lie in a different part, so a track can cross from one to the next.
    if (std::none_of(parts.begin(), parts.end(), isNear)) return false;
  }
  return true;
}

std::vector<VekReflectTrack> VekReflectRegions::GetSides() const {
  std::vector<double> lines[2];
  for (int k = 0; k < 2; ++k) {
    for (const VekMathIntervalND& part : parts) lines[k].insert(lines[k].end(), {part.GetMin(k), part.GetMax(k)});
    std::sort(lines[k].begin(), lines[k].end());
    lines[k].erase(std::unique(lines[k].begin(), lines[k].end()), lines[k].end());
  }
  // Whether the cell of the grid that begins with the given lines belongs to a part; -1 and the last line begin none.
  const auto isInside = [&](const int cell[2]) {
    double x[2];
    for (int k = 0; k < 2; ++k) {
      if (cell[k] < 0 || cell[k] + 1 >= static_cast<int>(lines[k].size())) return false;
      const double* const line = &lines[k][static_cast<size_t>(cell[k])];
      // The middle of a cell is never on a border, so neighbours aren't mistaken for each other.
      x[k] = 0.5 * (line[0] + line[1]);
    }
    return std::any_of(parts.begin(), parts.end(),
                       [&](const VekMathIntervalND& part) { return part.ContainsPoint(x); });
  };
  std::vector<VekReflectTrack> sides;
  for (int k = 0; k < 2; ++k)
    for (int j = 0; j < static_cast<int>(lines[1 - k].size()); ++j) {
      int former = 0;  // 1: the part lies after the line, -1: before
      double start[2], end[2];
      start[1 - k] = end[1 - k] = lines[1 - k][static_cast<size_t>(j)];
      for (int i = 0; i < static_cast<int>(lines[k].size()); ++i) {
        int after[2], before[2];
        after[k] = before[k] = i, after[1 - k] = j, before[1 - k] = j - 1;
        // Parts on both sides cancel out: [0, 1] and [1, 2] in u, with equal v, have no side at u
        // = 1, and one from 0 to 2 below. At the last line both cells are outside, which ends an
        // open side.
        const int now = isInside(after) - isInside(before);
        if (now == former) continue;
        end[k] = lines[k][static_cast<size_t>(i)];
        if (former != 0) {
          // Keeps the part to the left: below it the side runs towards higher u, at its low u
          // towards lower v.
          const bool isForward = (former > 0) == (k == 0);
          const double *a = isForward ? start : end, *b = isForward ? end : start;
          const double tangent[2] = {k == 0 ? (isForward ? 1. : -1.) : 0, k == 1 ? (isForward ? 1. : -1.) : 0};
          sides.push_back(std::make_unique<VekMathSetOfPointsNDWithVectors>(2));
          constexpr int kSteps = 8;  // it may be closed in space
          for (int step = 0; step <= kSteps; ++step) {
            const double share = step / double{kSteps};
            const double x[2] = {std::lerp(a[0], b[0], share), std::lerp(a[1], b[1], share)};
            sides.back()->AddPointWithVector(x, tangent);
          }
        }
        start[k] = end[k], former = now;
      }
    }
  return sides;
}
