#pragma once

#include <array>

#include "VekBlendLengths.h"
#include "VekBlendTrack.h"

class VekConnectComputer;
class VekMathIntervalND;
class VekTolerance;

// Tells whether marched tracks of one blend have a way in common. Borrows all that it is made of.
class VekTrackComparison {
 public:
  VekTrackComparison(const VekConnectComputer& blend, VekConnectEquation& equation, const VekTolerance& tolerance);

  // Whether both lead along one way from end to end, in either sense. A start beside a crease lies off the track that
  // leaps over it, and gives the same again.
  bool AreSame(const VekMathSetOfPointsND& track, const VekMathSetOfPointsND& other) const;
  // Judged by places at equal parts of its way: ends may be anywhere beside a crease, and steps are small there.
  bool IsPart(const VekMathIntervalND& domain, const VekMathSetOfPointsND& part,
              const VekMathSetOfPointsND& whole) const;
  // Whether a track lies on another one in space. Along a seam of a support its parameters are others there.
  bool LiesOn(const VekMathSetOfPointsND& track, const VekMathSetOfPointsND& other) const;
  // How far, at most, a contact of such a track may lie from the chords of the other one.
  double GetRoomBeside(const VekMathSetOfPointsND& other) const;
  // Ends a track where another one begins that goes on along the same way. `mayLeap`: whether supports have creases.
  // `isSure`: they do not just seem to run along one way, as beside a singular place where they part.
  void CutWhereKnown(const VekMathIntervalND& domain, VekBlendTrack& track, const VekBlendTrack& other, bool mayLeap,
                     bool isSure = false) const;

  // What decides most comparisons of many tracks. It holds as long as the track stays as it is.
  struct Outline {
    std::array<int, 7> inner;                      // the points at the eighths of its way
    double low[kVekUnknowns], high[kVekUnknowns];  // around all points
    double squareRoom;                             // how far from there, at most, a place of the track may lie
  };
  Outline FindOutline(const VekMathSetOfPointsND& track) const;
  // False where the place is too far from all points of a track to lie on it.
  bool MayHold(const Outline& track, const double* x) const { return MayHold(track, x, x); }
  // The same of all places between two corners.
  bool MayHold(const Outline& track, const double* low, const double* high) const;

 private:
  void FindOffEnds(const VekMathSetOfPointsND& track, double* x) const;
  bool IsBesideRest(const double* x, const double* from, const double* to, double part, double most) const;
  bool HaveSameEnds(const VekMathSetOfPointsND& track, const VekMathSetOfPointsND& other) const;
  bool PassesBy(const VekMathSetOfPointsND& track, const double* x, double most) const;

  const VekConnectComputer& blend_;
  VekConnectEquation& equation_;
  const VekTolerance& tolerance_;
  const int dimension_;  // number of unknowns
  const VekBlendLengths lengths_;
};
