/*
 * Sorts the lines between patches into families of parallel lines with increasing, distinct
 * values, which Find searches by bisection.
 */
#include "VekPassedPatches.h"

#include "VekSurface.h"

VekPassedPatches::VekPassedPatches(std::initializer_list<const VekSurface*> surfaces) {
  int unknown = 0;
  for (const VekSurface* const surface : surfaces) {
    std::vector<VekSurLine> found;
    surface->FindLines(found);
    Add(unknown, found);
    unknown += 2;
  }
}

void VekPassedPatches::Add(int unknown, const std::vector<VekSurLine>& added) {
  // Only families of this call are compared, so equal slopes of two surfaces stay apart.
  const auto first = static_cast<std::ptrdiff_t>(lines_.size());
  for (const auto& [a, b, c] : added) {
    const double unit = a != 0 ? a : b;
    if (unit == 0) continue;
    // The line (2, 4, 6) becomes u + 2v = 3 and joins the family of (1, 2, 5).
    const double slope = a != 0 ? b / unit : 1;
    const auto isParallel = [&](const Lines& lines) { return lines.a == (a != 0) && lines.b == slope; };
    auto lines = std::find_if(lines_.begin() + first, lines_.end(), isParallel);
    if (lines == lines_.end()) lines = lines_.insert(lines, {unknown, a != 0 ? 1. : 0., slope, {}});
    lines->values.push_back(c / unit);
  }
  for (auto lines = lines_.begin() + first; lines != lines_.end(); ++lines) {
    std::sort(lines->values.begin(), lines->values.end());
    lines->values.erase(std::unique(lines->values.begin(), lines->values.end()), lines->values.end());
  }
}
