#pragma once

#include <algorithm>
#include <cmath>
#include <vector>

class VekSurface;

// The cubic between two places of a march with their tangents, from 0 to 1. It runs along the chord evenly.
struct VekStepArc {
  double start[4], chord[4], turns[2][4] = {};  // how the ends turn away from the chord

  VekStepArc(const double* x1, const double* x2, const double* T1, const double* T2) {
    double square = 0, along[2] = {};
    for (int k = 0; k < 4; ++k) {
      start[k] = x1[k], chord[k] = x2[k] - x1[k];
      square += chord[k] * chord[k], along[0] += T1[k] * chord[k], along[1] += T2[k] * chord[k];
    }
    for (int k = 0; k < 4 && along[0] > 0 && along[1] > 0; ++k)
      turns[0][k] = T1[k] * square / along[0] - chord[k], turns[1][k] = T2[k] * square / along[1] - chord[k];
  }
  double operator()(int k, double s) const {
    return start[k] + s * (chord[k] + (1 - s) * ((1 - s) * turns[0][k] - s * turns[1][k]));
  }
};

// The patches of two surfaces, to look into those that an arc passes over. The unknowns are (u1, v1, u2, v2).
class VekPassedPatches {
 public:
  explicit VekPassedPatches(VekSurface* const surfaces[2]);

  struct Patch {
    double middle, length;  // along the arc
  };
  // All patches of either surface that an arc enters and leaves again. `eval(k, s)` is its unknown k at a place s from
  // 0 to the length.
  template <class Eval>
  std::vector<Patch> Find(double length, const Eval& eval) const {
    std::vector<Patch> found;
    for (const int side : {0, 1}) {
      std::vector<double> crossings;
      for (const int k : {2 * side, 2 * side + 1}) {
        if (lines_[k].empty()) continue;
        const double start = eval(k, 0), end = eval(k, length);
        const auto last = std::lower_bound(lines_[k].begin(), lines_[k].end(), std::max(start, end));
        for (auto line = std::upper_bound(lines_[k].begin(), last, std::min(start, end)); line < last; ++line) {
          double low = 0, high = length, before = start - *line, after = end - *line, s = 0;
          constexpr int kRounds = 4;  // an arc hardly bends
          for (int round = 0; round < kRounds; ++round) {
            s = low + (high - low) * before / (before - after);
            const double away = eval(k, s) - *line;
            if (away == 0) break;
            ((away < 0) == (before < 0) ? low : high) = s;
            ((away < 0) == (before < 0) ? before : after) = away;
          }
          crossings.push_back(s);
        }
      }
      std::sort(crossings.begin(), crossings.end());
      for (size_t i = 1; i < crossings.size(); ++i)
        if (const double from = crossings[i - 1], to = crossings[i]; to > from)
          found.push_back({0.5 * (from + to), to - from});
    }
    return found;
  }

 private:
  std::vector<double> lines_[4];  // in order
};
