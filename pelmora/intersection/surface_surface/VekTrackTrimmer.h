#pragma once

#include <array>
#include <memory>
#include <vector>

#include "VekMathIntervalND.h"
#include "VekRegionPolygon.h"

class VekMathSetOfPointsND;
class VekMathSetOfPointsNDWithVectors;
struct VekSurSurState;

// Trims marched tracks to what lies outside the known regions over which both surfaces lie on each other.
//
// In a region there is nothing to follow: a march strays through it, or trembles along its border until it is lost. So
// tracks are cut where they enter or leave a region, and each end there is led up to the border.
class VekTrackTrimmer {
 public:
  using Tracks = std::vector<std::unique_ptr<VekMathSetOfPointsND>>;

  // Reads the pair, the regions and the curves of the state, which must not change as long as this object is used.
  // `part` is the domain of the marches. `beside` is how far from a border a track may still stray, in resolutions.
  VekTrackTrimmer(const VekSurSurState& state, const VekMathIntervalND& part, double beside);

  // The tracks must have a vector at each point; so have the pieces. Changes the tracks.
  Tracks Trim(const Tracks& tracks) const;

 private:
  using Track = VekMathSetOfPointsNDWithVectors;

  void ExtendToBorder(Track& track, bool isEnd) const;
  Tracks CutAtRegions(const Track& track) const;

  // New ends on borders.
  void AddPointOnBorder(const Track& track, int outside, int inside, Track& piece) const;
  void MoveToBorder(double* x, const double* along) const;
  void KeepInPart(const std::array<double, 4>& near, double* x) const;
  const VekMathSetOfPointsND& FindNearestBorder(const double* x) const;  // call it only when there are regions

  bool IsShared(const double* x) const;  // inside a region, or hardly beside it

  const VekSurSurPair& pair_;
  const VekMathIntervalND part_;
  const std::shared_ptr<const std::vector<std::array<VekRegionPolygon, 2>>> shared_;
  const std::vector<std::array<VekRegionPolygon, 2>>& regions_;
  double margin_[4];                                  // `beside` in the unknowns
  std::vector<const VekMathSetOfPointsND*> borders_;  // of regions and holes
};
