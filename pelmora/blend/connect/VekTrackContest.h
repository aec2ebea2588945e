#pragma once

#include <algorithm>
#include <functional>
#include <limits>
#include <vector>

#include "VekBlendSides.h"
#include "VekBlendTrack.h"
#include "VekBoundTree.h"

class VekConnectComputer;
class VekConnectEquation;
class VekSoftwareConfiguration;
class VekTolerance;

// Of several blends at one value of an unknown, the one with the least measure is wanted. Tells which marched tracks
// are outdone, each compared with all others. Borrows all that it is made of.
class VekTrackContest {
 public:
  using Measure = std::function<double(const double* x)>;
  using Test = std::function<bool(const double* x, const double* y)>;

  // `areRivals`: whether two places compete at all; null: always.
  VekTrackContest(const VekConnectComputer& blend, VekConnectEquation& equation,
                  VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                  const std::vector<VekBlendTrack>& tracks, int unknown, const Measure& measure, const Test& areRivals);

  // Whether others are below the blend somewhere, and none is above it, by more than the resolution. Of widths, others
  // also count for a short way behind their ends, as they are there: they may have ended a little early. And of two
  // that are equally narrow, as on both sides of a mirror, neither is outdone by what is wider there. Along a spine it
  // is also outdone when others only end a little earlier and it is much farther away than they are. `blend`: its
  // tracks, which go on in each other over the seams of supports. `lengths`: those of all tracks.
  bool IsOutdone(const std::vector<size_t>& blend, const std::vector<double>& lengths);

 private:
  // How a blend compares with the others, place by place.
  struct Standing {
    static constexpr double kNone = -std::numeric_limits<double>::infinity();
    double best = 0;         // on how much of it none of them is as low
    double most = kNone;     // by how much any of them is below it
    double farthest = 0;     // the greatest measure of those below it
    double outdone = 0;      // on how much of the unknown they are below it
    double besideTwins = 0;  // of widths: on how much one is as low, and none is lower
    struct Step {
      double measure, length, onUnknown;
    };
    std::vector<Step> alone;  // where there is none of them, along a spine
  };
  struct Range {  // of the unknown
    double low, high;
    void Join(const Range& other) { low = std::min(low, other.low), high = std::max(high, other.high); }
    bool Contains(double value, double room) const { return low - room <= value && value <= high + room; }
  };
  // A place on the chord between two points of a track.
  struct Place {
    const double *from, *to;
    double part;
    double x[kVekUnknowns];
  };
  Place MakePlace(const VekMathSetOfPointsND& track, int step, double part) const;  // steps count from 1
  void Compare(size_t track, double length, double enough, Standing& standing);
  double GetEnough(double length) const;
  bool IsBestAtAnyEnd(size_t track);
  double GetGrace(const double* x) const;
  bool IsStandingStill(const Place& place) const;
  bool IsBesideEnd(const VekMathSetOfPointsND& track, double length, const double* x) const;
  double GetDeficit(const Place& own, double beyond);
  bool EvalAt(const VekMathSetOfPointsND& track, int step, double value, double beyond, Place& place) const;
  bool IsTwin(const Place& own, const Place& other, double lead) const;
  double MeasureLead(const Place& other, const Place& own, double measure) const;
  double MeasureExactly(const Place& place) const;
  bool IsWanted(const Standing& standing, double enough) const;
  double FindTurn() const;
  std::vector<Range> FindRanges() const;
  std::vector<double> FindBehindEnds() const;

  const VekConnectComputer& blend_;
  VekConnectEquation& equation_;
  VekSoftwareConfiguration* const configuration_;
  const VekTolerance& tolerance_;
  const std::vector<VekBlendTrack>& tracks_;
  const int unknown_, dimension_;
  const Measure& measure_;
  const Test& areRivals_;
  const bool isAlongSpine_, areWidths_;  // drafts compare their angles
  const int places_;                     // that are compared on each step
  const double turn_;                    // of a closed curve, which blends may go round beyond its end; else 0
  VekBoundTree<Range> ranges_;           // on each track: most are far from each other
  std::vector<double> behindEnds_;       // the values of the unknown a little behind both ends of each track
  std::vector<bool> isOwn_;              // which tracks belong to the blend that is compared
  size_t rival_ = 0;                     // the track that was below the last place
  bool isBesideTwin_ = false;            // whether one was as low there, with other contacts
};
