#pragma once

#include <cmath>
#include <vector>

#include "VekMathCleverInterpol.h"
#include "VekMathIntervalND.h"

class VekProjectionPair;

// Turns a marched track of a projection into arcs, by about their length. Errors are those of the foot on the surface.
//
// The arcs are then compared with the branch at more places, and halved where they leave it: beside folds and tight
// bends the derivatives of a branch change so quickly that an arc can swing out between the places where it was
// measured. Beside a pole they also keep the direction of the branch: there one parameter turns quickly, and arcs that
// are near enough would wind so sharply that parallels of them fold.
class VekProjectionInterpol : public VekMathCleverInterpol {
 public:
  VekProjectionInterpol(const VekProjectionPair& pair, const VekMathIntervalND& domain, double tolerance);

  int Run(const VekMathSetOfPointsNDWithVectors& track, VekMathSetOfPointsND& params, VekMathSetOfPointsND& values,
          VekMathSetOfPointsND& firstDerivs, VekMathSetOfPointsND& secondDerivs) override;
  double GetWorstError() const { return worst_; }  // of the arcs as they are, a length

 protected:
  using VekMathCleverInterpol::Quality;
  double Quality(const double* X) override { return GetSquareSpaceError(X); }
  void Get3DPosition(const double* X, VekMathPoint& point) override;

 private:
  struct Knot {  // in the even units of the pair
    double x[3], first[3], second[3];
  };
  struct Halving {
    int depth = 0, idle = 0;  // idle: in a row that made little better
    double error = 1e300, turn = HUGE_VAL;
  };
  struct Arc {
    Knot end;
    double length;
  };
  void Mend(const VekMathSetOfPointsNDWithVectors& track, VekMathSetOfPointsND& params, VekMathSetOfPointsND& values,
            VekMathSetOfPointsND& firstDerivs, VekMathSetOfPointsND& secondDerivs);
  void AddArcs(const VekMathSetOfPointsNDWithVectors& track, const Knot& from, const Knot& to, double length,
               const Halving& former, std::vector<Arc>& arcs);
  double MeasureArc(const Knot& from, const Knot& to, double length);
  double MeasureTurn(const Knot& from, const Knot& to, double length);
  bool MoveToBranch(double* x);
  VekMathSetOfPointsNDWithVectors MoveToBranch(const VekMathSetOfPointsNDWithVectors& track);
  bool IsBesidePole(const double* x) const;
  bool FindKnotBetween(const VekMathSetOfPointsNDWithVectors& track, const Knot& from, const Knot& to, Knot& knot);

  const VekProjectionPair& pair_;
  const VekMathIntervalND wide_;
  double worst_ = 0;
  double whole_ = 0;  // length of the track in space, about
};
