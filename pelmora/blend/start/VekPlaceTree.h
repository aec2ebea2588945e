#pragma once

#include <array>
#include <map>
#include <vector>

#include "VekBlendConditions.h"
#include "VekPageList.h"
#include "VekPlaceCell.h"

// Places that are no support or spine, with a parameter: pieces with a formula of their own, one after the other.
class VekPlaceLine {
 public:
  virtual ~VekPlaceLine() = default;
  virtual VekPlace<VekGradient<2>> Eval(const VekGradient<2>& at) const = 0;
  const std::vector<double>& GetBorders() const { return borders_; }
  size_t CountPieces() const { return borders_.size() - 1; }

 protected:
  std::vector<double> borders_ = {0};  // of the pieces, increasing
};

// Cuts a support or a spine into cells, and keeps them for all searches on it. Cells of several patches are made of
// those of each, so that nothing hides between samples.
class VekPlaceTree {
 public:
  explicit VekPlaceTree(const VekBlendSide& side) : side_(side) {}
  // A curve whose cells also end where its faces change their formula, though they hold no normals.
  VekPlaceTree(const VekBlendSide& curve, std::vector<VekBlendSide> onFaces)
      : side_(curve), onFaces_(std::move(onFaces)) {}
  // A line in place of a curve. Borrows it.
  VekPlaceTree(const VekBlendSide& curve, const VekPlaceLine& line) : side_(curve), line_(&line) {}
  // The cell with these ends. Returns -1 for a surface with too many patches.
  int FindRoot(const double* low, const double* high);
  const VekPlaceCell& operator[](int cell) const { return cells_[size_t(cell)]; }
  size_t CountPieces() const { return line_ ? line_->CountPieces() : 0; }  // of a line
  size_t CountParts() const { return parts_; }                             // of one formula, along both parameters
  // Whether a line leaps there: the cells on both sides hold all places.
  bool IsCorner(const VekPlaceCell& cell, double least) const {
    constexpr double kTurn = 0.01;  // no smooth line turns so far on such a short way
    return line_ && cell.turn > kTurn && cell.low[0] < cell.high[0] && cell.high[0] - cell.low[0] <= least;
  }
  // Returns both halves of a cell. One that is not whole has halves across one parameter only.
  const int* Cut(int cell, int k);

 private:
  struct Samples;
  using Borders = std::array<std::vector<double>, 2>;  // along each parameter
  Borders FindBorders(const double* low, const double* high) const;
  void AddFormulas(double low, double high, std::vector<double>& borders) const;
  int Build(const Borders& borders, const int* first, const int* last);
  int Clarify(int cell, int cuts);
  int Join(int first, int second, int k);
  int Measure(const double* low, const double* high);
  Samples TakeSamples(VekPlaceCell& cell) const;
  int Add(VekPlaceCell& cell);

  VekBlendSide side_;
  std::vector<VekBlendSide> onFaces_;
  const VekPlaceLine* line_ = nullptr;  // null for supports and spines
  VekPageList<VekPlaceCell> cells_;
  size_t parts_ = 0;
  std::map<std::array<double, 4>, int> roots_;  // by their ends, with zeros for what a curve has not
};
