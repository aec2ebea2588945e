#pragma once

#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "VekNurbsSurface.h"
#include "VekTemporary.h"

class VekSurSurPair;
class VekSurSurResultCurve;
struct VekCurveNode;

// Two sheets that lie beside each other everywhere, as a sheet and its copy that was moved or turned a
// little, or two that were fitted to the same shape. Equal parameters are nearly one place. Their limits may differ:
// then all this is about the parameters that both have.
//
// They are nearly parallel all over, so that marches stray, and places of contact are everywhere. But the height of one
// sheet over the other is a smooth function of the parameters: its signs tell where they cross.
class VekNearCopies {
 public:
  using Curves = std::vector<std::unique_ptr<VekSurSurResultCurve>>;

  // Nothing for other surfaces, for those with poles, and for those that are the same in part: these share an area.
  // Creased ones are only told when they are one.
  static std::optional<VekNearCopies> Find(const std::shared_ptr<VekSurSurPair>& pair);

  // Whether they count as one. Two sheets that were fitted to one shape, each within the resolution, may lie up to
  // twice as far apart in a few places, but not in their corners.
  bool AreOne() const { return areOne_; }
  // Around what both hold: along the inner one of the sides that lie beside each other, on all four sides. The first
  // two run as a loop does that has it on the left, the other two against it. None where they can't be followed.
  Curves FollowSides() const;
  // Whether they are so far apart somewhere that places elsewhere may count as contacts.
  bool PartClearly() const { return partClearly_; }
  // The lines in which they cross. Dips that are shallower than the resolution, of which fitted sheets have many, count
  // only where there are no others. Nothing when the heights can't tell.
  std::optional<Curves> FindCrossings() const;

 private:
  using Place = std::array<double, 2>;  // (u, v)
  struct Grid {                         // of places in each cell, shared by neighbours
    std::vector<double> at[2], heights;
    size_t GetRank(size_t i, size_t j) const { return i * at[1].size() + j; }
  };
  explicit VekNearCopies(const std::shared_ptr<VekSurSurPair>& pair) : pair_(pair) {}
  bool MakeCells();
  bool FindPatches(size_t i, size_t j, int patches[2][2]) const;
  bool Measure();
  VekCurveNode FindInnerPlace(size_t k, bool isHigh, double along) const;
  std::vector<double> FindDepths() const;
  bool PartClearlyBeside(const std::vector<double>& depths, const Place& place) const;
  VekTemporary<VekNurbsSurface> MakeGraph() const;
  void AddCurves(const VekNurbsSurface& graph, const std::vector<Place>& places, Curves& curves) const;

  std::shared_ptr<VekSurSurPair> pair_;
  std::vector<double> breaks_[2];  // of both sheets
  Grid grid_;
  bool areOne_ = false, partClearly_ = false;
};
