// Strips between two lines of a section that run side by side.

#include <algorithm>
#include <cmath>

#include "VekCrest.h"
#include "VekGrowth.h"
#include "VekMathBernsteinKernel.h"
#include "VekSectionLines.h"

// Where the distance bends to one side along a parameter, a line of that meets the plane twice at most. If a straight
// way through the cell keeps between, one line of the section runs on either side of it: then the cell may be much
// larger than the strip is wide. Where no side of the cell meets the plane, it holds no line if the distance hardly
// falls to the other side along such a way, and beside it. `shallow`: so far it may.
bool VekSectionLines::FindCrest(const int degree[2], const double* b, double noise, double shallow, Cell& cell) {
  const int samples = degree[0] + degree[1] + 1;
  if (samples > VekBernstein::kMaxDegree) return false;
  const bool isEmpty = std::ranges::all_of(cell.sides, [](const Side* side) { return side->roots.empty(); });
  const VekBends bends(b, degree);
  for (const int d : {0, 1}) {
    const int side = bends.GetSide(d);
    if (side == 0) continue;
    if (isEmpty && GetSign(cell.sides[0]->parts[0]) == side) return true;  // nearest to the plane on its sides
    const VekCrest crest(degree, b, d, side, isEmpty ? -INFINITY : noise);
    if (!crest.isThere) continue;
    if (isEmpty) {
      const double steep = VekBernstein::LargestOf(crest.slope, samples - 1);
      if (*std::max_element(crest.line, crest.line + samples) + steep * steep / (2 * bends.GetLeast(d)) <= shallow)
        return true;
      continue;
    }
    std::ranges::copy(crest.ends, cell.crest);
    // The strip is one part from end to end.
    cell.across = d;
    const size_t f = static_cast<size_t>(d), a = 1 - f;
    int parts[2];
    for (const int end : {0, 1}) {
      const Side& side = *cell.sides[d == 0 ? 2 * end : 3 - 2 * end];
      size_t part = 0;
      while (part < side.roots.size() && !cell.IsBehindCrest(roots_[static_cast<size_t>(side.roots[part])].x)) ++part;
      parts[end] = side.parts[part];
    }
    if (GetSign(parts[0]) != side || GetSign(parts[1]) != side) {  // at one end it is too shallow to count
      cell.across = -1;
      continue;
    }
    Unite(parts[0], parts[1]);
    for (const double s : {0.09, 0.37, 0.63, 0.91}) {
      Place x;
      x[a] = std::lerp(cell.low[a], cell.high[a], s);
      x[f] = std::lerp(cell.low[f], cell.high[f], cell.GetCrest(x[a]));
      Sample(parts[0], x, heights_.Eval(x));
    }
    return true;
  }
  return false;
}

// A crest that was typed dips under the plane and comes out again. Where a line crosses it, a dip opens there into all
// that lies beyond. So it is no part of its own, but the middle between its shores is known.
void VekSectionLines::FindBays() {
  // The middle of a strip that cannot be seen, from its shore: there the surface comes back to the plane on one hand
  // before it has left it on the other.
  for (const Chord& chord : chords_) {
    if (GetSign(chord.parts[0]) == GetSign(chord.parts[1])) continue;
    const Place &from = roots_[static_cast<size_t>(chord.ends[0])].x,
                &to = roots_[static_cast<size_t>(chord.ends[1])].x,
                x = chord.places.empty() ? VekLerp(from, to, 0.5) : chord.places[chord.places.size() / 2];
    constexpr double kGrowth = 1.2, kWidest = 1e4;  // times as wide as narrow ones
    Place along, across;
    if (!heights_.GetSteps(x, heights_.GetWay(from, to, x), along, across)) continue;
    const auto eval = [&](double s) {
      const Place there = heights_.GoOnBehindSeam(x, across, s);
      return heights_.IsInside(there) ? heights_.Eval(there) : HUGE_VAL;
    };
    for (double s = heights_.GetNarrow(); s <= kWidest * heights_.GetNarrow(); s *= kGrowth) {
      const double left = eval(s), right = eval(-s);
      if (std::max(std::abs(left), std::abs(right)) > resolution_) break;
      if (left * right <= 0) continue;
      const Place middle = heights_.GoOnBehindSeam(x, across, eval(0.5 * s) * left < 0 ? 0.5 * s : -0.5 * s);
      const int part = chord.parts[GetSign(chord.parts[0]) * left < 0 ? 0 : 1];  // others were seen as a whole
      if (IsSeen(part) || parts_[static_cast<size_t>(Find(part))].depth <= heights_.GetTyped())
        bays_.emplace_back(s, middle);
      break;
    }
  }
  std::ranges::sort(bays_);  // where they are narrow, their floors are known best
}
