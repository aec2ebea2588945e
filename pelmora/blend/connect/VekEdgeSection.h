#pragma once

#include "VekBlendSides.h"
#include "VekMathVector.h"

class VekBlendSides;
class VekConnectEquation;
class VekMathIntervalND;

// The section through a place of an edge, in which a blend grows between two surfaces. It may grow over the seams of
// closed supports: the four parameters of its contacts count on there, beyond the domain, until `Enter` brings them
// back.
class VekEdgeSection {
 public:
  // `place`: of the edge on both supports. All is borrowed but that.
  VekEdgeSection(const VekMathIntervalND& domain, const VekBlendSides& sides, const double* place, double resolution);

  const double* GetPlace() const { return place_; }
  // By how much a move of each parameter leads along the edge. In the section these moves cancel out.
  double* GetMoves() { return moves_; }
  // Moves the unknowns of a section nearby into this one. False: there is no blend.
  bool Solve(VekConnectEquation& equation, double* x) const;
  VekMathVector EvalPoint(int side, const double* x) const;
  void Enter(double* x) const;

 private:
  double FindShift(const double* x, int k) const;
  bool SolveInside(VekConnectEquation& equation, unsigned flipped, double* x) const;

  const VekMathIntervalND& domain_;
  const VekBlendSides& sides_;
  double place_[4], moves_[kVekUnknowns] = {};
  double turns_[4];  // 0: the support is open
};
