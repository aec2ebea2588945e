#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <vector>

#include "VekAttempt.h"

struct VekAttemptOnLine {
  VekAttempt one;
  double at;
};

// Of three attempts along a line, which all miss to one side, the one in the middle misses least. Follows the miss to
// where it is least, and adds the sections on both sides of there when it changes its sign: a short blend crosses a
// line twice between samples. `attempt`: that at a place of the line, if any, which goes on with one nearby.
template <class Try>
void VekFollowMiss(std::array<VekAttemptOnLine, 3> known, double least, std::vector<std::vector<double>>& sections,
                   const Try& attempt) {
  constexpr int kSteps = 6;      // each takes most of the way that is left
  constexpr double kHope = 0.5;  // of the least miss that is known: what is expected to stay above is no section
  for (int k = 0; k < kSteps; ++k) {
    const double own = known[1].one.miss, before = known[0].at - known[1].at, behind = known[2].at - known[1].at,
                 slopes[2] = {(known[0].one.miss - own) / before, (known[2].one.miss - own) / behind},
                 square = (slopes[0] - slopes[1]) / (before - behind), slope = slopes[0] - square * before;
    if (!(square * own > 0)) return;
    const double step = std::clamp(-slope / (2 * square), before, behind),
                 expected = own + (slope + square * step) * step;
    if (expected * own > kHope * own * own && std::fabs(expected) > least) return;
    const std::optional<VekAttempt> next = attempt(known[1].one, known[1].at + step);
    if (!next) return;
    const size_t side = step < 0 ? 0 : 2;
    if ((next->miss < 0) != (own < 0)) {
      sections.push_back(VekGuessBetween(known[1].one, *next));
      sections.push_back(VekGuessBetween(*next, known[side].one));
      return;
    }
    if (std::fabs(next->miss) <= least) return sections.push_back(next->x);
    if (!(std::fabs(next->miss) < std::fabs(own))) return;
    known[2 - side] = known[1];
    known[1] = {*next, known[1].at + step};
  }
}
