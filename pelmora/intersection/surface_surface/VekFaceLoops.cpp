#include "VekFaceLoops.h"

#include <cmath>
#include <map>

#include "VekMathConstants.h"

// Around a face on its left a way is followed by the next one clockwise from where it came.
std::vector<std::vector<size_t>> VekFindFaceLoops(const std::vector<VekWay>& ways) {
  std::multimap<size_t, size_t> byCorner;
  for (size_t i = 0; i < ways.size(); ++i) byCorner.emplace(ways[i].from, i);
  std::vector<bool> isUsed(ways.size(), false);
  std::vector<std::vector<size_t>> loops;
  for (size_t start = 0; start < ways.size(); ++start) {
    if (isUsed[start]) continue;
    std::vector<size_t> loop;
    size_t next = start;
    do {
      const VekWay& way = ways[next];
      isUsed[next] = true, loop.push_back(next);
      next = ways.size();
      double least = HUGE_VAL;
      const auto [first, last] = byCorner.equal_range(way.to);
      for (auto at = first; at != last; ++at) {
        if (isUsed[at->second] && at->second != start) continue;
        double turn = way.arriving - ways[at->second].leaving;
        turn -= Vek2PI * std::ceil(turn / Vek2PI - 1);  // straight back comes last
        if (turn < least) least = turn, next = at->second;
      }
    } while (next < ways.size() && next != start);
    if (next == start) loops.push_back(loop);
  }
  return loops;
}
