#pragma once

#include <deque>
#include <vector>

#include "VekBallCell.h"
#include "VekBlendSide.h"
#include "VekMathIntervalND.h"
#include "VekMathSetOfPointsND.h"

class VekConnectEquation;
class VekMathFunctionX;

// Finds places (t, u, v) of a surface that lie across a guide at a distance, at least one on every curve of such places
// inside the limits, also on those that meet no border.
//
// Guide and surface are cut until they are nearly straight and nearly flat. Across such a piece of the guide a circle
// meets such a piece of the surface in one place on either side, or in none. Where it just touches the surface, pieces
// are cut further, and the place that is nearest or farthest reports whether the distance reaches the surface there:
// when it does so by less than the resolution, both sides are one.
class VekParallelSearch {
 public:
  // `distance`: by the parameter of the guide's curve, as are the places where it changes its formula; its sign doesn't
  // count. Both equations have the unknowns t, u, v: that of places at the distance, and that of places across the
  // guide from which the surface leads neither nearer nor farther away. All borrowed.
  VekParallelSearch(const VekBlendSide& guide, const VekBlendSide& surface, const VekMathFunctionX& distance,
                    const std::vector<double>& distanceBreaks, VekConnectEquation& crossing,
                    VekConnectEquation& touching, const VekMathIntervalND& domain);
  void Run();
  const VekMathSetOfPointsND& GetCrossings() const { return crossings_; }
  const VekMathSetOfPointsND& GetTouches() const { return touches_; }        // where the circle touches the surface
  const VekMathSetOfPointsND& GetBranchings() const { return branchings_; }  // where two curves of places cross

 private:
  using Patch = VekBallCell;
  struct Piece {  // of the guide
    double low, high;
    VekMathVector middle, along;  // its place in the middle, and the mean direction
    double reach, turn;           // how far places and directions stray from these
    double least, most, swing;    // the distance, and how far it may leave a tangent
    int halves = -1;              // the index of the first of two
  };
  struct Pair {
    int piece, patch;
  };
  enum class Meeting { None, Once, Twice, Unclear };

  Piece MeasurePiece(double low, double high) const;
  void MeasureDistance(Piece& piece) const;
  int CutPiece(int piece);
  int CutPatch(int patch);
  void MeasurePatch(Patch& patch) const { patch.Measure(surface_, 0, isSmooth_, sharp_); }
  static bool AreApart(const Piece& piece, const Patch& patch);
  Meeting Judge(const Piece& piece, const Patch& patch, double& aside, bool& cutsPatch) const;
  static double MeasureStray(const Piece& piece, const Patch& patch, const double* tangent);
  static double MeasureBend(const Patch& patch, double du, double dv);
  bool MayGraze(const Patch& patch, const double* x, const double* tangent, double stray) const;
  bool AddCrossing(const Piece& piece, const Patch& patch, double aside);
  double LeaveBreak(const Piece& piece, double t) const;
  bool Approach(const Piece& piece, const Patch& patch, const VekMathVector& target, double* x) const;
  bool AddCrossingFrom(const Piece& piece, const Patch& patch, double* x, bool isUnsure);
  bool AddTouch(const Piece& piece, const Patch& patch);
  void AddBranching(const Piece& piece, const Patch& patch);
  double MeasureMoment(const Piece& piece) const;
  double MeasureGap(const double* x) const;
  enum class Newton { Lost, Found, Singular };
  Newton Converge(VekConnectEquation& equation, const Piece& piece, const Patch& patch, double* x,
                  double* tangent = nullptr) const;

  const VekBlendSide guide_, surface_;
  const VekMathFunctionX& distance_;
  VekConnectEquation &crossing_, &touching_;
  const VekMathIntervalND domain_;
  const double resolution_, least_;
  bool isSmooth_;
  double sharp_;
  std::vector<double> breaks_;          // where the guide changes its formula
  std::vector<double> distanceBreaks_;  // and the distance
  int formulas_;                        // such places, and borders between rows of patches
  std::deque<Piece> pieces_;
  std::deque<Patch> patches_;
  VekMathSetOfPointsND crossings_{3}, touches_{3}, branchings_{3};
  int tries_ = 0;  // to find places where parallels cross
};
