/*
 * Pairs flat strips of two surfaces that come near each other and are tilted alike. FindStrips
 * goes through the spans between the break lines of one surface, in one parameter after the other,
 * and joins neighbours of the same plane. A surface without strips ends the search. Boxes around
 * the strips then give the near pairs, and each pair that is kept becomes the domain of the pair,
 * narrowed in one unknown of either surface.
 */
#include "VekFlatParts.h"

#include <algorithm>
#include <cmath>

#include "VekBoxTree.h"
#include "VekCommonGround.h"
#include "VekMathBox.h"
#include "VekMathIntervalND.h"
#include "VekSurSurPair.h"
#include "VekSurface.h"

namespace {

// What a surface has between two of its lines, in one plane.
struct Strip {
  // From 0 to 3: k / 2 is the surface, k % 2 its parameter, and k ^ 1 the other parameter of the
  // same surface.
  int k;  // the unknown that is constant on both lines
  double low, high;
  VekCommonGround plane;

  bool GoesOnIn(const Strip& next) const {
    const double most = VekCommonGround::kExact * plane.resolution;
    // Values of the same list of breaks are compared, so equality is exact. Heights are taken both
    // ways, since one origin may lie in the other plane though the planes are tilted.
    return high == next.low && std::fabs(plane.GetHeight(next.plane.origin)) <= most &&
           std::fabs(next.plane.GetHeight(plane.origin)) <= most && next.plane.normal * plane.normal > 0;
  }
};

VekMathIntervalND Cut(const VekMathIntervalND& part, int k, double low, double high) {
  VekMathIntervalND rest = part;
  rest.SetInterval(k, VekMathInterval(low, high));
  return rest;
}

// Whether a cell beside one of its two lines lies in the same plane.
bool GoesOn(const VekSurSurPair& pair, Strip strip, const std::vector<double>& along,
            const std::vector<double>& across) {
  // Both values were copied from this list, so they are found, and the steps to their neighbours
  // below stay within it.
  const auto low = std::ranges::find(along, strip.low), high = std::ranges::find(along, strip.high);
  for (size_t i = 0; i + 1 < across.size(); ++i) {
    const VekMathIntervalND row = Cut(pair.domain, strip.k ^ 1, across[i], across[i + 1]);
    // Single cells are tested, not the whole neighbouring span: that one may be flat only in part.
    // With breaks 0, 1, 2, 3 and the strip from 1 to 2, these are the cells from 0 to 1 and from 2
    // to 3 in each row.
    const auto isLevel = [&](double from, double to) {
      return strip.plane.Holds(pair, Cut(row, strip.k, from, to), strip.k / 2);
    };
    if ((low != along.begin() && isLevel(*(low - 1), *low)) || (high + 1 != along.end() && isLevel(*high, *(high + 1))))
      return true;
  }
  return false;
}

// Nothing where a flat part is more than a strip.
std::vector<Strip> FindStrips(const VekSurSurPair& pair, int side) {
  std::vector<Strip> strips;
  const std::vector<double> breaks[2] = {pair.FindBreaks(2 * side), pair.FindBreaks(2 * side + 1)};
  for (const int d : {0, 1}) {
    const size_t known = strips.size();
    for (size_t i = 0; i + 1 < breaks[d].size(); ++i) {
      const int k = 2 * side + d;
      const double low = breaks[d][i], high = breaks[d][i + 1];
      const auto plane = VekCommonGround::FindPlane(pair, Cut(pair.domain, k, low, high), side);
      if (!plane) continue;
      const Strip strip{k, low, high, *plane};
      // Strips of the other parameter, found before, must not be extended. A joined strip keeps
      // the plane of its first span, so later spans are compared with that one and slight bends
      // don't add up.
      if (strips.size() > known && strips.back().GoesOnIn(strip))
        strips.back().high = strip.high;
      else
        strips.push_back(strip);
    }
    // Strips in both parameters cross each other, so the flat part is no mere strip.
    if (known > 0 && strips.size() > known) return {};
    for (const Strip& strip : strips)
      if (strip.k % 2 == d && GoesOn(pair, strip, breaks[d], breaks[1 - d])) return {};
    // One strip over the full range means that the whole side is flat. The second parameter would
    // find the same plane again, and the test above would then discard it.
    if (strips.size() == 1 && strips[0].low == breaks[d].front() && strips[0].high == breaks[d].back()) break;
  }
  return strips;
}

}  // namespace

std::vector<VekMathIntervalND> VekFindFlatParts(const VekSurSurPair& pair) {
  if (pair.surface[0] == pair.surface[1]) return {};
  std::vector<Strip> strips[2];
  std::vector<VekMathBox> boxes[2];
  for (const int side : {0, 1}) {
    strips[side] = FindStrips(pair, side);
    if (strips[side].empty()) return {};
    // The boxes keep the order of the strips, as the pairs from the trees are used as ranks of
    // strips below.
    for (const Strip& strip : strips[side])
      pair.surface[side]->GetBoundingBox(pair.GetLimits(side, Cut(pair.domain, strip.k, strip.low, strip.high)),
                                         boxes[side].emplace_back());
  }
  std::vector<VekMathIntervalND> parts;
  for (const auto& [i, j] : VekBoxTree::FindNear(VekBoxTree(boxes[0]), VekBoxTree(boxes[1]), pair.resolution)) {
    const Strip &a = strips[0][static_cast<size_t>(i)], &b = strips[1][static_cast<size_t>(j)];
    constexpr double kAlike = 0.99;  // what is tilted less is compared place by place
    // Normals may also be opposed, as where two bodies touch. With unit normals the bound is about
    // 8 degrees: 5 degrees give 0.996 and pass, 10 give 0.985 and don't. The two cuts concern
    // different surfaces, so neither undoes the other.
    if (std::fabs(a.plane.normal * b.plane.normal) >= kAlike)
      parts.push_back(Cut(Cut(pair.domain, a.k, a.low, a.high), b.k, b.low, b.high));
  }
  return parts;
}
