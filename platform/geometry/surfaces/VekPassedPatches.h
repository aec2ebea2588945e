#pragma once

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <vector>

class VekSurface;
struct VekSurLine;

// The patches of some surfaces, to look into those that a step of a march passes over. The unknowns are the parameters
// (u, v) of one surface after the other.
class VekPassedPatches {
 public:
  VekPassedPatches() = default;
  VekPassedPatches(std::initializer_list<const VekSurface*> surfaces);
  // Other unknowns may lie between those of two surfaces: this one has its u at `unknown`, and such patches. The arcs
  // of a curve are told likewise, by lines without b.
  void Add(int unknown, const std::vector<VekSurLine>& lines);

  bool IsEmpty() const { return lines_.empty(); }

  struct Patch {
    double middle, length;  // along the step
  };
  // All patches of any surface that a step enters and leaves again, one surface after the other, in the order of the
  // step. `eval(k, s)` is its unknown k at a place s from 0 to the length; it may bend a little.
  template <class Eval>
  std::vector<Patch> Find(double length, const Eval& eval) const {
    std::vector<Patch> found;
    std::vector<double> crossings;
    for (size_t i = 0; i < lines_.size(); ++i) {
      const Lines& lines = lines_[i];
      const auto read = [&](double s) {
        if (lines.b == 0) return eval(lines.unknown, s);
        if (lines.a == 0) return eval(lines.unknown + 1, s);
        return lines.a * eval(lines.unknown, s) + lines.b * eval(lines.unknown + 1, s);
      };
      const double start = read(0), end = read(length);
      const auto last = std::lower_bound(lines.values.begin(), lines.values.end(), std::max(start, end));
      for (auto line = std::upper_bound(lines.values.begin(), last, std::min(start, end)); line < last; ++line)
        crossings.push_back(
            FindCrossing(length, start - *line, end - *line, [&](double s) { return read(s) - *line; }));
      if (i + 1 < lines_.size() && lines_[i + 1].unknown == lines.unknown) continue;
      std::sort(crossings.begin(), crossings.end());
      for (size_t j = 1; j < crossings.size(); ++j)
        if (const double from = crossings[j - 1], to = crossings[j]; to > from)
          found.push_back({0.5 * (from + to), to - from});
      crossings.clear();
    }
    return found;
  }

 private:
  // Parallel lines of one surface: a u + b v has one of the values, which increase.
  struct Lines {
    int unknown;  // u
    double a, b;
    std::vector<double> values;
  };

  // Where a distance vanishes that changes its sign from `before` to `after`.
  template <class Distance>
  static double FindCrossing(double length, double before, double after, const Distance& distance) {
    double low = 0, high = length, s = 0;
    constexpr int kRounds = 4;  // a step hardly bends
    for (int round = 0; round < kRounds; ++round) {
      s = low + (high - low) * before / (before - after);
      const double away = distance(s);
      if (away == 0) break;
      ((away < 0) == (before < 0) ? low : high) = s;
      ((away < 0) == (before < 0) ? before : after) = away;
    }
    return s;
  }

  std::vector<Lines> lines_;  // those of one surface stand together
};
