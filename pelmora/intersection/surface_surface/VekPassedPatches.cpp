/*
 * Gathers the lines of constant u or v that two surfaces report, as one list of values for each
 * unknown.
 */
#include "VekPassedPatches.h"

#include "VekSurface.h"

VekPassedPatches::VekPassedPatches(VekSurface* const surfaces[2]) {
  for (const int side : {0, 1}) {
    std::vector<VekSurLine> lines;
    surfaces[side]->FindLines(lines);
    for (const VekSurLine& line : lines) {
      if ((line.a == 0) == (line.b == 0)) continue;  // oblique
      const int k = line.a != 0 ? 0 : 1;
      // 2u = 3 is kept as 1.5.
      lines_[2 * side + k].push_back(line.c / (k == 0 ? line.a : line.b));
    }
  }
  // Find searches by bisection, which needs this order.
  for (auto& lines : lines_) {
    std::sort(lines.begin(), lines.end());
    lines.erase(std::unique(lines.begin(), lines.end()), lines.end());
  }
}
