#pragma once

#include <array>
#include <vector>

#include "VekBlendSide.h"
#include "VekPageList.h"
#include "VekPlaceCell.h"

// Cuts a support or a spine into cells, and keeps them for all searches on it. Cells of several patches are made of
// those of each, so that nothing hides between samples.
class VekPlaceTree {
 public:
  explicit VekPlaceTree(const VekBlendSide& side) : side_(side) {}
  // The cell with these ends. Returns -1 for a surface with too many patches.
  int FindRoot(const double* low, const double* high);
  const VekPlaceCell& operator[](int cell) const { return cells_[size_t(cell)]; }
  // Returns both halves of a cell. One that is not whole has halves across one parameter only.
  const int* Cut(int cell, int k);

 private:
  struct Samples;
  using Borders = std::array<std::vector<double>, 2>;  // along each parameter
  Borders FindBorders(const double* low, const double* high) const;
  void AddFormulas(double low, double high, std::vector<double>& borders) const;
  int Build(const Borders& borders, const int* first, const int* last);
  int Join(int first, int second, int k);
  int Measure(const double* low, const double* high);
  Samples TakeSamples(VekPlaceCell& cell) const;
  int Add(VekPlaceCell& cell);

  const VekBlendSide side_;
  VekPageList<VekPlaceCell> cells_;
  std::vector<int> roots_;
};
