#pragma once

#include <vector>

class VekCurve;

// Where an integral over a stretch of a curve is best cut, and how quiet the curve is between two cuts.
struct VekCurveCutting {
  // A segment is quiet when it hardly differs from a straight one run through at constant speed.
  static constexpr double kQuiet = 2e-5;
  struct Piece {
    double from, to;
    double deviation;  // the largest one of its segments
  };

  // Cuts at the knots of the curve and, for a curve on a surface, where it crosses a knot line of the surface. Other
  // curves have no parameters here.
  void Set(const VekCurve* curve, double low, double high);
  // Runs of quiet segments as one piece, any other segment as a piece of its own. A change of speed at a cut ends a
  // run too: samples of a long piece could miss what lies between. Lengths can be integrated across corners.
  void GetPieces(bool acrossCorners, std::vector<Piece>& pieces) const;

  std::vector<double> params;      // increasing, the bounds included; empty: the curve has no cutting
  std::vector<double> deviations;  // of each segment: 0 for a straight one at constant speed
  std::vector<char> isBroken;      // of each segment: whether the speed jumps at its start
  std::vector<char> isTurned;      // ... or the direction
};
