#include "VekLeastJerk.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "VekMathQuinticX.h"

namespace {

// The unknowns of a row: how far its place gives way, the first and the second derivative.
constexpr int kSlots = 3;
constexpr int kMostRows = 2 * kSlots + 1;

// Over an arc of length h the third derivative is a parabola. Its three coefficients on orthogonal polynomials are
// linear in what the track holds at both ends; the sum of their squares is to be least over all arcs. The unknowns
// are eliminated row by row with reflections: unlike the normal equations these bear spans of very different lengths.
class Elimination {
 public:
  Elimination(const VekTrackRows& track, const int* held, double pull)
      : track_(track),
        held_(held),
        pull_(std::sqrt(pull)),
        width_(static_cast<size_t>(2 * kSlots + track.dim)),
        solved_(static_cast<size_t>(track.n) * kSlots * width_),
        hasPivot_(static_cast<size_t>(track.n) * kSlots),
        work_(kMostRows * width_),
        mirror_(width_) {}

  void Run() {
    for (int i = 0; i + 1 < track_.n; ++i) {
      AddArc(i);
      const int used = Reduce(i, 0, 0);
      const int kept = Reduce(i + 1, kSlots, used);
      // The remaining equations contain only the unknowns of the next row.
      for (int r = used; r < kept; ++r) {
        double* const to = Row(r - used);
        const double* const from = Row(r);
        std::copy(from + kSlots, from + 2 * kSlots, to);
        std::fill(to + kSlots, to + 2 * kSlots, 0.);
        std::copy(from + 2 * kSlots, from + width_, to + 2 * kSlots);
      }
      rows_ = kept - used;
    }
    Reduce(track_.n - 1, 0, 0);
    Substitute();
  }

 private:
  bool IsFree(int i, int slot) const {
    if (slot == 0) return pull_ > 0 && i > 0 && i + 1 < track_.n;
    return !held_ || !(held_[i] & slot);
  }
  double* Row(int r) { return work_.data() + static_cast<size_t>(r) * width_; }
  double* Solved(int i, int slot) {
    return solved_.data() + (static_cast<size_t>(i) * kSlots + static_cast<size_t>(slot)) * width_;
  }
  double* AddRow() {
    double* const row = Row(rows_++);
    std::fill(row, row + width_, 0.);
    return row;
  }
  const double* GetHeld(int i, int slot) const {
    return (slot == 1 ? track_.first : track_.second) + static_cast<size_t>(i) * static_cast<size_t>(track_.dim);
  }

  void AddArc(int i) {
    if (IsFree(i, 0)) AddRow()[0] = pull_;
    const double h = track_.params[i + 1] - track_.params[i], scale = 1 / (h * h * std::sqrt(h));
    const double r3 = std::sqrt(3.), r5 = std::sqrt(5.);
    // Of the row's place, first and second derivative, then of the next row's.
    const double factors[3][2 * kSlots] = {{0, 0, -h * h, 0, 0, h * h},
                                           {0, 2 * r3 * h, r3 * h * h, 0, -2 * r3 * h, r3 * h * h},
                                           {-12 * r5, -6 * r5 * h, -r5 * h * h, 12 * r5, -6 * r5 * h, r5 * h * h}};
    const double* const from = track_.points + static_cast<size_t>(i) * static_cast<size_t>(track_.dim);
    const double* const to = from + track_.dim;
    for (const auto& factor : factors) {
      double* const row = AddRow();
      double* const right = row + 2 * kSlots;
      for (int k = 0; k < track_.dim; ++k) right[k] = -scale * factor[kSlots] * (to[k] - from[k]);
      for (int end = 0; end < 2; ++end)
        for (int slot = 0; slot < kSlots; ++slot) {
          const int c = end * kSlots + slot;
          if (IsFree(i + end, slot))
            row[c] = scale * factor[c];
          else if (slot > 0)
            for (int k = 0; k < track_.dim; ++k) right[k] -= scale * factor[c] * GetHeld(i + end, slot)[k];
        }
    }
  }

  // Clears the unknowns of a row of the track, in the columns from `column` on, below the work row `top`. Returns the
  // first work row that is free of them.
  int Reduce(int i, int column, int top) {
    for (int slot = 0; slot < kSlots; ++slot) {
      const size_t c = static_cast<size_t>(column + slot);
      if (column == 0) hasPivot_[static_cast<size_t>(i) * kSlots + static_cast<size_t>(slot)] = false;
      int largest = top;
      for (int r = top; r < rows_; ++r)
        if (std::fabs(Row(r)[c]) > std::fabs(Row(largest)[c])) largest = r;
      if (top >= rows_ || Row(largest)[c] == 0) continue;
      if (largest != top) std::swap_ranges(Row(top), Row(top) + width_, Row(largest));
      Reflect(top, c);
      if (column == 0) {
        hasPivot_[static_cast<size_t>(i) * kSlots + static_cast<size_t>(slot)] = true;
        std::copy(Row(top), Row(top) + width_, Solved(i, slot));
      }
      ++top;
    }
    return top;
  }

  void Reflect(int top, size_t c) {
    double size = 0;
    for (int r = top; r < rows_; ++r) size = std::hypot(size, Row(r)[c]);
    const double pivot = Row(top)[c], image = pivot > 0 ? -size : size;
    double axis[kMostRows] = {};
    for (int r = top; r < rows_; ++r) axis[r - top] = Row(r)[c] / size;
    axis[0] -= image / size;
    const double factor = 1 / std::fabs(axis[0]);  // 2 / |axis|^2
    std::fill(mirror_.begin(), mirror_.end(), 0.);
    for (int r = top; r < rows_; ++r) {
      const double* const row = Row(r);
      const double a = factor * axis[r - top];
      for (size_t k = c; k < width_; ++k) mirror_[k] += a * row[k];
    }
    for (int r = top; r < rows_; ++r) {
      double* const row = Row(r);
      const double a = axis[r - top];
      for (size_t k = c; k < width_; ++k) row[k] -= a * mirror_[k];
      if (r > top) row[c] = 0;
    }
  }

  void Substitute() {
    const size_t dim = static_cast<size_t>(track_.dim);
    std::vector<double> next(kSlots * dim), found(kSlots * dim);
    for (int i = track_.n - 1; i >= 0; --i) {
      for (int slot = kSlots - 1; slot >= 0; --slot) {
        double* const value = found.data() + static_cast<size_t>(slot) * dim;
        if (!hasPivot_[static_cast<size_t>(i) * kSlots +
                       static_cast<size_t>(slot)]) {  // held, or nothing depends on it
          std::fill(value, value + dim, 0.);
          continue;
        }
        const double* const row = Solved(i, slot);
        for (size_t k = 0; k < dim; ++k) value[k] = row[2 * kSlots + k];
        for (int other = slot + 1; other < 2 * kSlots; ++other) {
          if (row[other] == 0) continue;
          const double* const known = other < kSlots ? found.data() + static_cast<size_t>(other) * dim
                                                     : next.data() + static_cast<size_t>(other - kSlots) * dim;
          for (size_t k = 0; k < dim; ++k) value[k] -= row[other] * known[k];
        }
        for (size_t k = 0; k < dim; ++k) value[k] /= row[slot];
      }
      const size_t at = static_cast<size_t>(i) * dim;
      for (size_t k = 0; k < dim; ++k) {
        if (IsFree(i, 0)) track_.points[at + k] += found[k];
        if (IsFree(i, 1)) track_.first[at + k] = found[dim + k];
        if (IsFree(i, 2)) track_.second[at + k] = found[2 * dim + k];
      }
      next.swap(found);
    }
  }

  const VekTrackRows& track_;
  const int* held_;
  const double pull_;
  const size_t width_;  // the unknowns of two rows, and a right side for each coordinate
  std::vector<double> solved_;
  std::vector<char> hasPivot_;
  std::vector<double> work_, mirror_;
  int rows_ = 0;
};

}  // namespace

void VekMinimizeJerk(const VekTrackRows& track, const int* held, double pull) { Elimination(track, held, pull).Run(); }

void VekEvalTrack(const VekTrackRows& track, int arc, double param, double* point, double* first, double* second) {
  const size_t dim = static_cast<size_t>(track.dim), a = static_cast<size_t>(arc) * dim, b = a + dim;
  const double span = track.params[arc + 1] - track.params[arc], t = param - track.params[arc];
  for (size_t k = 0; k < dim; ++k) {
    const VekMathQuinticX f(track.points[a + k], track.first[a + k], track.second[a + k], track.points[b + k],
                            track.first[b + k], track.second[b + k], span);
    double values[3];
    f.Eval(t, VekEvalUpToSecond, values, values + 1, values + 2);
    point[k] = values[0];
    if (first) first[k] = values[1];
    if (second) second[k] = values[2];
  }
}
