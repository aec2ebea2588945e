#pragma once

#include <memory>
#include <vector>

#include "VekMathSetOfPointsNDWithVectors.h"

class VekConnectEquation;

// Which contact is a point, for a whole track: what surfaces and borders are made like.
enum VekBlendRest {
  VekBlendRegular = 1,
  VekBlendFirstRests = 2,
  VekBlendSecondRests = 4,
  VekBlendBallRests = 32  // both: the ball stands still and its sections turn
};

// A place where a blend crosses a smooth boundary of a support.
struct VekBlendCrossing {
  int boundary;  // its rank, from 0
  std::vector<double> point;
};

// A march leaves its chords by less, in resolutions.
constexpr double kVekOffChord = 30;

// A marched solution of a blend's equation, with the march's diagnostics of its ends.
struct VekBlendTrack {
  std::unique_ptr<VekMathSetOfPointsNDWithVectors> points;
  std::vector<int> pointsToKeep;  // of which sections are made, whatever the accuracy allows
  std::vector<VekBlendCrossing> crossings;
  int rest = VekBlendRegular;                  // VekBlendRest
  int startDiagnostic = 0, endDiagnostic = 0;  // VekMathMarchingDiagnostic
  static constexpr int kTurnsBack = 8, kIsBlocked = 10;
  int startCode = 0, endCode = 0;  // why it ends early, as a piece reports it
  int init = -1;                   // the point at which the run's first start lies; -1: that lies on another track
  std::shared_ptr<VekConnectEquation> equation;  // its own, as where a contact rests; null: that of the computer

  const double* GetEnd(bool atEnd) const { return (*points)[atEnd ? points->GetNumberOfPoints() - 1 : 0]; }
  void Insert(const double* x, const double* tangent, int rank);
  void TurnRound();                   // it leads the other way then
  void Shorten(int first, int last);  // to the points from `first` to `last`
};
