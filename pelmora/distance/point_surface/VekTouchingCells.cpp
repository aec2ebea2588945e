/*
 * Finds the rectangles that touch a given one by means of a grid of bins. The constructor chooses
 * the bin sizes and enters a rectangle in every bin that it reaches into; Find looks up the bins
 * of one rectangle by binary search, which needs the entries sorted by column and row.
 */
#include "VekTouchingCells.h"

#include <algorithm>
#include <cmath>
#include <tuple>
#include <utility>

VekTouchingCells::VekTouchingCells(std::vector<Cell> cells) : cells_(std::move(cells)) {
  if (cells_.empty()) return;
  constexpr double kMostBins = 1e4;  // in a direction
  for (int k = 0; k < 2; ++k) {
    double widths = 0, high = cells_[0].high[k];
    low_[k] = cells_[0].low[k];
    for (const Cell& cell : cells_) {
      widths += cell.high[k] - cell.low[k];
      low_[k] = std::min(low_[k], cell.low[k]), high = std::max(high, cell.high[k]);
    }
    // The average width, but at least a 10000th of the whole extent, which keeps the bin numbers
    // small. Widths of 1, 1 and 4 give bins of 2.
    size_[k] = std::max(widths / static_cast<double>(cells_.size()), (high - low_[k]) / kMostBins);
    // Without extent in this direction the size would be 0, and GetBin would divide by it.
    if (!(size_[k] > 0)) size_[k] = 1;
  }
  for (size_t i = 0; i < cells_.size(); ++i)
    VisitBins(cells_[i], [&](int column, int row) { entries_.push_back({column, row, i}); });
  std::sort(entries_.begin(), entries_.end(), [](const Entry& a, const Entry& b) {
    return std::tie(a.column, a.row, a.cell) < std::tie(b.column, b.row, b.cell);
  });
}

int VekTouchingCells::GetBin(int direction, double value) const {
  return static_cast<int>(std::floor((value - low_[direction]) / size_[direction]));
}

template <class Visit>
void VekTouchingCells::VisitBins(const Cell& cell, const Visit& visit) const {
  for (int column = GetBin(0, cell.low[0]); column <= GetBin(0, cell.high[0]); ++column)
    for (int row = GetBin(1, cell.low[1]); row <= GetBin(1, cell.high[1]); ++row) visit(column, row);
}

std::vector<size_t> VekTouchingCells::Find(size_t cell) const {
  const Cell& own = cells_[cell];
  std::vector<size_t> found;
  VisitBins(own, [&](int column, int row) {
    const auto isBefore = [](const Entry& a, const std::pair<int, int>& bin) {
      return std::tie(a.column, a.row) < std::tie(bin.first, bin.second);
    };
    for (auto entry = std::lower_bound(entries_.begin(), entries_.end(), std::pair(column, row), isBefore);
         entry != entries_.end() && entry->column == column && entry->row == row; ++entry) {
      const Cell& other = cells_[entry->cell];
      // Sharing a bin is not enough. Equal borders count as touching.
      if (other.low[0] <= own.high[0] && other.high[0] >= own.low[0] && other.low[1] <= own.high[1] &&
          other.high[1] >= own.low[1])
        found.push_back(entry->cell);
    }
  });
  // Two rectangles that share several bins meet several times here.
  std::sort(found.begin(), found.end());
  found.erase(std::unique(found.begin(), found.end()), found.end());
  return found;
}
