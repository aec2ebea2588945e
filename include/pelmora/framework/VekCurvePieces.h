#pragma once

#include <algorithm>
#include <utility>
#include <vector>

#include "VekMathBox.h"
#include "VekMathPoint.h"
#include "VekMathVector.h"

class VekCrvLimits;
class VekCurve;

// Cuts a limited curve into pieces with bounds, so that searches can skip the pieces that hold no solution. Blocks of
// arcs have boxes. An arc is cut into cells: each has the curve's expansion about its middle to the third order, and
// bounds on how far the curve and its slope deviate from it. The curve's formula never changes within a cell.
class VekCurvePieces {
 public:
  // A box by its middle and half its sides.
  struct Hull {
    double middle[3], half[3];
    double GetSize() const { return half[0] + half[1] + half[2]; }
    void Cut(int coordinate, double low, double high) {  // to what lies between them
      double &m = middle[coordinate], &h = half[coordinate];
      if (!(low > m - h || high < m + h)) return;
      low = std::max(low, m - h), high = std::min(high, m + h);
      m = 0.5 * (low + high), h = std::max(0.0, std::max(high - m, m - low));
    }
  };
  struct Block {
    VekMathBox box;  // empty: not known, as nothing is gained by it
    Hull hull;
    int first, last;  // spans
    int part = -1;    // the first of its two parts
    int cell = -1;    // of a single span
  };
  // In units that make it [-1, 1], C(t) = c + a t + b t^2 + d t^3 + rest.
  struct Cell {
    int arc;
    double low, high, middle, half;  // local values
    VekMathPoint c;
    VekMathVector a, b, d;
    double rest, restOfSlope;
    Hull hull;
    bool isFirst, isLast;  // it starts, or ends, where the limits do
    int part = -1;
  };

  void Set(const VekCurve& curve, const VekCrvLimits& limits);
  bool IsEmpty() const { return blocks_.empty(); }
  static constexpr int kAll = -1;  // blocks count below 0, cells from 0 on
  const Block& GetBlock(int index) const { return blocks_[static_cast<size_t>(-1 - index)]; }
  const Cell& GetCell(int index) const { return cells_[static_cast<size_t>(index)]; }
  std::pair<int, double> GetStart(int index) const {  // arc and local value
    if (index >= 0) return {GetCell(index).arc, GetCell(index).low};
    const Span& span = spans_[static_cast<size_t>(GetBlock(index).first)];
    return {span.arc, span.low};
  }
  int Split(int index, int parts[2]);  // returns how many: 2, 1 (a single span's cell) or 0
  int AddCell(int arc, double low, double high, bool isFirst, bool isLast);  // any stretch within a cell
  long GetNumberOfEvaluations() const { return evaluations_; }

 private:
  struct Span {  // of one arc, with one formula
    int arc;
    double low, high;
  };
  int AddBlock(int first, int last);
  const VekCurve* curve_ = nullptr;
  std::vector<Span> spans_;
  std::vector<VekMathBox> boxes_;
  std::vector<Block> blocks_;
  std::vector<Cell> cells_;
  long evaluations_ = 0;
};
