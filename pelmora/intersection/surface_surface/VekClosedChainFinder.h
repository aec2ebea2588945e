#pragma once

#include <array>
#include <cstddef>
#include <optional>
#include <vector>

#include "VekSurSurCurveRef.h"

class VekSurSurPair;

struct VekChainLink {  // a curve of a chain, and whether the chain follows it
  size_t curve;        // its index among those given to the finder
  bool isForward;
};

// Finds chains of curves that lead back to where they began; each curve belongs to one at most. No chain passes a place
// twice: what lies between both passages is a chain of its own. Marched curves are left out: they bound no area, though
// a crease may lead through one, and a loop that is crossed may be so flat inside that all of it lies within the
// resolution.
class VekClosedChainFinder {
 public:
  VekClosedChainFinder(const VekSurSurPair& pair, const std::vector<VekSurSurCurveRef>& curves);

  bool Next(std::vector<VekChainLink>& chain);  // false when there is no other one
  // Where several curves meet, others lead around each area between them, which lies on their left on the first
  // surface. These share their curves. To be asked before Next, which leaves out the curves of those that were taken.
  bool NextAround(std::vector<VekChainLink>& chain);
  void Take(const std::vector<VekChainLink>& chain);

 private:
  bool GoOn(std::vector<VekChainLink>& chain, size_t at, size_t goal);
  void SortByTurn(const VekChainLink& last, std::vector<VekChainLink>& next);
  std::vector<VekChainLink> TakeRing(std::vector<VekChainLink>& chain) const;

  std::vector<std::vector<size_t>> ends_;           // of each curve: the numbers of its first and last place
  std::vector<std::vector<VekChainLink>> leaving_;  // from each place: first those that run inside both surfaces
  std::vector<bool> used_;                          // curves
  std::vector<bool> isDeadEnd_;                     // places from which no way leads back
  size_t from_ = 0;

  struct End {
    std::array<double, 4> place;
    double way;  // into the curve, as an angle on the first surface
  };
  const VekSurSurPair& pair_;
  const std::vector<VekSurSurCurveRef>& curves_;
  std::vector<std::optional<std::array<End, 2>>> ways_;  // of curves where more than two meet; found when needed
  bool isAround_ = false;                                // whether chains turn as far left as they can
  std::vector<std::array<bool, 2>> isAroundKnown_;       // of each curve, against it and along it
  size_t around_ = 0;
  std::vector<bool> isTaken_;
  std::vector<VekChainLink> rest_;  // of the last chain that turned left
};
