#pragma once

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>
#include <vector>

#include "VekSurface.h"

class VekBlendSides;

// The lines on the supports of a blend at which their curvature may jump. Those near a track are found without asking
// all.
class VekCurvatureLines {
 public:
  // In the unknowns from `column` on. That of a curve is a place of it: there may be no second column.
  struct Line {
    VekSurLine line;
    int column;
    double length = 1;       // that a height of 1 above it stands for
    bool isOnCurve = false;  // a place of a curve, not a line of a surface
    double GetGradient() const { return std::hypot(line.a, line.b); }
    double GetAcross(const double* way) const {
      return line.a * way[column] + (line.b != 0 ? line.b * way[column + 1] : 0);
    }
    double GetHeight(const double* x) const { return GetAcross(x) - line.c; }
    void Move(double* x, double way) const {  // along the gradient, by its length times `way`
      x[column] += way * line.a;
      if (line.b != 0) x[column + 1] += way * line.b;
    }
  };
  // Parallel lines lie in a row, by their constants c. A range of them has its ends in any order, or none.
  using Range = std::optional<std::pair<double, double>>;

  VekCurvatureLines(const VekBlendSides& sides, int unknowns);
  const Line& operator[](int number) const { return lines_[static_cast<size_t>(number)]; }

  // Returns the numbers of lines, in their order. `select` gives the range in a row, of which it is shown one line.
  template <class Select>
  std::vector<int> Find(const Select& select) const {
    std::vector<int> found;
    for (const Row& row : rows_) {
      const Range range = select((*this)[row.front().second]);
      if (!range) continue;
      const auto [low, high] = std::minmax(range->first, range->second);
      for (auto it = std::ranges::lower_bound(row, low, {}, &std::pair<double, int>::first);
           it != row.end() && it->first <= high; ++it)
        found.push_back(it->second);
    }
    std::ranges::sort(found);
    return found;
  }

 private:
  using Row = std::vector<std::pair<double, int>>;  // c, and the number of the line
  std::vector<Line> lines_;
  std::vector<Row> rows_;  // of all lines
};
