#pragma once

#include <cstddef>
#include <optional>
#include <vector>

#include "VekHeightPatches.h"

// The patches that come near the plane, and which of them, and of their sides, lie in it.
//
// Ground at whole heights is level all along some sides, and leaves the plane so slowly beside them that no distance
// tells where. But the coefficients of a patch tell it exactly: those of a level side are 0, and so are as many rows
// beside it as the surface takes to leave. What is less than a hair there counts as 0. Weights change none of that.
class VekLevelPatches {
 public:
  using Place = VekHeightPatches::Place;
  struct Stretch {  // of a side of patches, or of several in one line
    int fixed;
    double line, low, high;
    Place GetPlace(double at) const { return VekHeightPatches::OnLine(fixed, line, at); }
  };

  // Where ground is level within the resolution of the plane, that is taken for the height of the plane: else lines
  // would lead around what counts as being in the plane.
  //
  // A stretch of the border may keep within the resolution without being level. Patches are divided where it ends: then
  // all of a side lies in the plane, or nothing of it.
  VekLevelPatches(VekHeightPatches& heights, double resolution);

  const std::vector<VekHeightPatches::Patch>& GetNear() const { return near_; }  // by u, and then by v
  bool IsNear(int i, int j) const { return IsInside(i, j) && ranks_[GetRank(i, j)] >= 0; }
  bool IsGround(int i, int j) const { return IsInside(i, j) && isGround_[GetRank(i, j)] != 0; }
  const double* Get(int i, int j) const { return &patches_[static_cast<size_t>(ranks_[GetRank(i, j)]) * size_]; }
  // The coefficients along a side of a patch, or along one of the rows behind it.
  const double* GetRow(int i, int j, int fixed, bool isHigh, int row, int& step) const {
    return const_cast<VekLevelPatches*>(this)->GetRow(i, j, fixed, isHigh, row, step);
  }
  // A side of the patches near the plane on which a parameter is `line`, over a piece of the other one.
  bool IsLevel(int fixed, int line, int piece) const;

 private:
  bool IsInside(int i, int j) const { return i >= 0 && j >= 0 && i < n_[0] && j < n_[1]; }
  size_t GetRank(int i, int j) const {
    return static_cast<size_t>(i) * static_cast<size_t>(n_[1]) + static_cast<size_t>(j);
  }
  double* Get(int i, int j) { return &patches_[static_cast<size_t>(ranks_[GetRank(i, j)]) * size_]; }
  template <class Visit>
  void VisitSides(const Visit& visit) const;  // (fixed, i, j): the patches before and after
  double* GetRow(int i, int j, int fixed, bool isHigh, int row, int& step);
  bool KeepsWithin(int i, int j) const;
  bool IsPositive(const double* b, int depth) const;
  double GetLength(int d, double line, int piece) const {
    return heights_.GetLength(VekHeightPatches::OnLine(1 - d, line, piece),
                              VekHeightPatches::OnLine(1 - d, line, piece + 1));
  }
  // How much the distance changes beyond a side, on a way of a length, on lines along which parameter d grows.
  double GetRise(int d, std::initializer_list<double> lines, int side, int step, double way) const;
  void KeepGround(int d, int row, int low, int high);
  double GetSpread(int i, int j) const;                            // of the distance
  std::vector<Place> FindNearPlane(int fixed, double line) const;  // from low to high
  double GetHeightBeside(int fixed, double line, double at) const;
  bool PassesBeside(int fixed, double line, double at) const;
  bool IsEdge(const Stretch& border) const;
  std::optional<Stretch> FindStretch(int fixed, double line, double low, double high);
  bool IsNarrow(const Stretch& stretch) const;
  bool IsOnBorder(int fixed, int line, int piece) const;
  void FindGround();
  bool MoveToLevelGround(VekHeightPatches& heights) const;
  bool OnlyTouches(int fixed, int line, int piece) const;  // the plane, without lying in it
  void FindBorders();
  void DivideAtBorders(VekHeightPatches& heights);
  void FindLevelSides();
  void ShareZeros();

  const VekHeightPatches& heights_;
  const double resolution_;
  const int degree_[2];
  const size_t size_;  // coefficients of a patch
  int n_[2];
  std::vector<VekHeightPatches::Patch> near_;
  std::vector<int> ranks_;  // in patches_; -1 far from the plane
  std::vector<char> isGround_;
  std::vector<double> patches_;
  std::vector<Stretch> borders_;  // that keep within the resolution without being level
  std::vector<Stretch> touches_;  // where borders only touch the plane, by parameters
};
