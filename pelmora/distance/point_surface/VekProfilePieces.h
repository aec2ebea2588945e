#pragma once

#include <vector>

#include "VekMathAxis.h"
#include "VekMathBernstein.h"
#include "VekMathBox.h"
#include "VekMathInterval.h"

class VekCrvLimits;
class VekCurve;
class VekTolerance;

// The profile of a swept surface as a search needs it: seen in a frame whose third direction is the axis of a turn or
// the direction of a shift, and cut into pieces over which its coordinates are polynomials, up to rounding. The
// distance from the axis is one of them: no piece of a turned profile crosses the axis.
//
// An arc is cut when a search first comes near it. For one thread.
class VekProfilePieces {
 public:
  // Along the frame's directions, the first and the second one turned with the piece; and the distance from the axis.
  enum Coordinate { First, Second, Height, Radius, kCoordinates };

  struct Piece {
    int arc = 0;
    double low = 0, high = 0;  // local values
    // Of a turned profile: the frame turned by this angle has the middle of the piece on its first direction's side. A
    // flat piece stays in that half-plane.
    double angle = 0;
    bool isFlat = false;
    VekMathVector first, second;
    bool hasForms = false;  // not around a kink
    VekMathBernstein forms[kCoordinates];
    VekMathInterval ranges[kCoordinates];  // that the coordinates stay in
  };
  struct Arc {
    int arc;
    double low, high;  // local values
    double start;      // global value of the local 0
    VekMathInterval ranges[kCoordinates];
    std::vector<Piece> pieces;  // none before the first use
    int kinks;                  // pieces without forms
  };

  // A run of neighbouring arcs, halved down to single ones: far runs are passed over whole, however many arcs there
  // are.
  struct Run {
    int first, last;
    int halves;  // the first of the two, the other follows it; 0 for a single arc
    VekMathInterval ranges[kCoordinates];
  };

  // The profile outlives this object.
  VekProfilePieces(const VekCurve& profile, const VekCrvLimits& limits, const VekMathAxis& frame, bool isTurned,
                   const VekTolerance& tolerance);

  int GetNumberOfArcs() const { return static_cast<int>(arcs_.size()); }
  const Arc& GetArc(int i) const { return arcs_[static_cast<size_t>(i)]; }
  const std::vector<Piece>& GetPieces(int i);
  const Run& GetRun(int i) const { return runs_[static_cast<size_t>(i)]; }  // 0: all arcs
  // Derivatives of the coordinates at a local value, by coordinate and order, up to the third.
  const double (*Eval(const Piece& piece, double t, int order) const)[4];

 private:
  void Cut(Arc& arc, double low, double high, int halvings, double formerMisfit);
  double FindForms(Piece& piece) const;
  double FindSampledForms(Piece& piece) const;
  double FindRadius(Piece& piece) const;
  void Turn(Piece& piece) const;
  VekMathBox GetBox(int arc, double low, double high) const;
  void FindRanges(const VekMathBox& box, const VekMathVector& first, const VekMathVector& second,
                  VekMathInterval* ranges) const;

  const VekCurve& profile_;
  const VekMathAxis frame_;
  const bool isTurned_;
  const VekTolerance& tolerance_;
  std::vector<Arc> arcs_;
  std::vector<Run> runs_;
  double noise_ = 0;  // rounding of the curve's points, far from the origin too
  // The last evaluation: the coordinates are read one after the other.
  mutable struct {
    const Piece* piece = nullptr;
    double t = 0;
    int order = -1;
    double jets[kCoordinates][4];
  } last_;
};
