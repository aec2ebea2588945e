#pragma once

#include <cstddef>
#include <vector>

// Rectangles of parameters, to find those that touch one of them without a look at all others.
class VekTouchingCells {
 public:
  struct Cell {
    double low[2], high[2];
  };
  explicit VekTouchingCells(std::vector<Cell> cells);
  std::vector<size_t> Find(size_t cell) const;  // in rising order, the cell itself too

 private:
  struct Entry {
    int column, row;
    size_t cell;
  };
  int GetBin(int direction, double value) const;
  template <class Visit>
  void VisitBins(const Cell& cell, const Visit& visit) const;

  const std::vector<Cell> cells_;
  double low_[2] = {0, 0}, size_[2] = {1, 1};  // of the bins, which are about as large as a cell
  std::vector<Entry> entries_;                 // of each bin the cells that reach into it, sorted
};
