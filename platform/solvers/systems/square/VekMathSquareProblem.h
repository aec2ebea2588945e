#pragma once

#include "VekMathDiagnostic.h"
#include "VekMathSmallLinear.h"
#include "VekMathSolverTrace.h"

class VekMathSetOfPointsND;

// The interface through which the root search and Newton's method use a square system of any class.
class VekMathSquareProblem {
 public:
  static constexpr int kRoom = VekMathSmallLu::kRoom;

  explicit VekMathSquareProblem(int n) : n(n) {}
  virtual ~VekMathSquareProblem() = default;
  // J is n x n, row by row; null when the values are enough.
  virtual void Eval(const double* x, double* f, double* J) = 0;
  // Whether x counts as a solution; norm receives |f|^2 or 0.
  virtual bool IsNull(const double* x, const double* f, double& norm, const double* J) = 0;
  virtual bool HoldsNoRoot(const double* /*low*/, const double* /*high*/) { return false; }
  // Values (n a point) and Jacobians (n * n a point) at even grids: unknown k takes counts[k] coordinates from low[k]
  // to high[k]; the last unknown runs fastest.
  virtual void EvalGrid(const int* counts, const double* low, const double* high, double* f, double* J);

  const int n;
  // Whether the equations are of one kind, as the coordinates of a vector. Then Newton's method weighs them together,
  // so that its way does not depend on the directions of the axes. Others are weighed by their own slopes.
  bool areOfOneKind = false;
};

// Newton's method in a box. `x` is moved to the best point met: never outside the box, never with a larger residual.
struct VekMathBoxNewton {
  bool solved = false;    // x is a root
  bool singular = false;  // the Jacobian is rank deficient there
  double flatness = 0;    // smallest over largest singular value, each unknown measured by its interval
  int evaluations = 0;
  double f[VekMathSquareProblem::kRoom];
  double J[VekMathSquareProblem::kRoom * VekMathSquareProblem::kRoom];

  void Run(VekMathSquareProblem&, const double* low, const double* high, double* x, int maxIterations = 50);
};

// The options of a search for all roots in a box.
struct VekMathRootSearchOptions {
  int samples[VekMathSquareProblem::kRoom];  // least number of samples an unknown
  double distance = 0;  // roots closer than this in every unknown are one; so are those that only rounding separates
  bool easy = false;    // sampling and Newton only
  int singularLevels = 10;  // halvings of each unknown granted to places with a singular Jacobian
  bool bestOnly = false;
  int maxRoots = 10000;
};

// All roots in the closed box, sorted by the first unknown, then the next; `roots` is emptied first. Returns
// VekMathIllConditionnedSystem for a continuum, of which it gives a few; VekMathMaxIteration for more than maxRoots,
// and when the search ended before it was completed (`proved` is then false): roots may be missing.
VekMathDiagnostic VekMathFindRoots(VekMathSquareProblem&, const double* low, const double* high,
                                   const VekMathRootSearchOptions&, VekMathSetOfPointsND& roots, bool& proved);
