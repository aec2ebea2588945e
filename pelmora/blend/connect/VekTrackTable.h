#pragma once

#include <algorithm>
#include <cstddef>
#include <vector>

#include "VekBlendTrack.h"
#include "VekBoundTree.h"
#include "VekTrackComparison.h"
#include "VekTrackEndContacts.h"

// The tracks of a blend by their places: those near a place, or near another track, are found without asking all.
// Borrows all that it is made of. All visits call visit(i) in the order of the tracks.
class VekTrackTable {
 public:
  VekTrackTable(const VekConnectComputer& blend, VekConnectEquation& equation, const VekTolerance& tolerance)
      : blend_(blend), equation_(equation), tolerance_(tolerance), comparison_(blend, equation, tolerance) {}

  const VekTrackComparison& GetComparison() const { return comparison_; }
  const VekTrackComparison::Outline& operator[](size_t i) const { return places_[i].outline; }

  // Adds what stands behind the tracks that it has. These must be as they were.
  void Complete(const std::vector<VekBlendTrack>& tracks);
  void Replace(size_t i, const VekMathSetOfPointsND& track);
  void Remove(size_t i);

  // The tracks on which a place may lie.
  template <class Visit>
  void VisitHolding(const double* x, const Visit& visit) const {
    places_.VisitWhere([&](const Places& track) { return comparison_.MayHold(track.outline, x); }, visit);
  }
  // Whether a place lies on track i, as the equation tells it. Of long tracks only the stretches near it are looked at.
  bool Holds(size_t i, const VekMathIntervalND& domain, const VekMathSetOfPointsNDWithVectors& track,
             const double* x) const;
  // Those on which an end of a track may lie, which visit(i) may shorten.
  template <class Visit>
  void VisitHoldingEnds(const VekBlendTrack& track, const Visit& visit) const {
    places_.VisitWhere(
        [&](const Places& other) {
          return comparison_.MayHold(other.outline, track.GetEnd(false)) ||
                 comparison_.MayHold(other.outline, track.GetEnd(true));
        },
        visit);
  }
  // Those that may be parts of track i, or run along an end of their support, where they may have other parameters.
  std::vector<size_t> FindPossibleParts(size_t i) const;
  // Whether a track leads along the way of one in the table, from end to end.
  bool IsKnown(const VekMathSetOfPointsND& track, const std::vector<VekBlendTrack>& tracks) const;

 private:
  static constexpr int kSupportParams = 6;
  struct Places {  // of a track; in the tree, of several
    VekTrackComparison::Outline outline;
    double endsLow[3], endsHigh[3];  // around the contacts with the first support at both ends
    // How close to its lowest and highest value a parameter of a support stays all along a track.
    double besideLow[kSupportParams], besideHigh[kSupportParams];
    void Join(const Places& other);
  };
  Places Measure(const VekMathSetOfPointsND& track, const VekTrackEndContacts& ends) const;

  struct Stretch {  // of a track; in the tree, of several
    VekTrackComparison::Outline outline;
    void Join(const Stretch& other);
  };

  const VekConnectComputer& blend_;
  VekConnectEquation& equation_;
  const VekTolerance& tolerance_;
  const VekTrackComparison comparison_;
  VekBoundTree<Places> places_;
  std::vector<VekTrackEndContacts> ends_;
  mutable std::vector<VekBoundTree<Stretch>> stretches_;  // of the long tracks that were asked
};
