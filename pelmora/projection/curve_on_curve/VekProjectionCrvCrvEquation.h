#pragma once

#include <optional>
#include <vector>

#include "VekCrvParam.h"
#include "VekMathImplicitSystem.h"
#include "VekMathIntervalND.h"
#include "VekMathVector.h"

class VekCrvLimits;
class VekCurve;

// The pairs (t1, t2) in which C2(t2) is the foot of a perpendicular from C1(t1) on the curve C2, as a system to be
// marched: (C2 - C1) * C2' = 0. Along a direction the same holds for the shadows of both curves, which must coincide
// within the resolution: a march ends where they part.
//
// Otherwise a march ends where C1 passes the centre of curvature of C2: t1 turns back there. The user of the system
// keeps both curves locked.
class VekProjectionCrvCrvEquation : public VekMathImplicitSystem {
 public:
  VekProjectionCrvCrvEquation(VekSoftwareConfiguration* configuration, const VekCurve& toProject,
                              const VekCrvLimits& onProjected, const VekCurve& target, const VekCrvLimits& onTarget,
                              const VekTolerance& tolerance, const VekMathVector* unitDirection, bool isConstrained);

  using VekMathImplicitSystem::Eval;
  using VekMathImplicitSystem::EvalConstraint;
  using VekMathImplicitSystem::IsNull;
  void Eval(const double* x, double* f) override;
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override;
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override;
  // Within the resolution along the target, or half a degree. Solvers go on to rounding from there.
  bool IsNull(const double* x, const double* f, double& norm, const VekMathNxNFullMatrix* J) override;
  void EvalConstraint(const double* x, double& g) override;

  const VekMathIntervalND& GetDomain() const { return domain_; }
  // Moves a pair into the domain and onto a solution: at the same place of the target, else of the curve to project.
  bool MoveToSolution(double* x);
  // From a solution along the tangent into the set, which holds at least the start afterwards. Returns how it ended.
  int March(const double* start, const double* tangent, VekMathSetOfPointsND& track);
  // From a pair at an end of the target: as long as this end is a valid foot. Returns false when there is no way.
  bool FollowEnd(const double* start, bool isIncreasing, VekMathSetOfPointsND& track);

 protected:
  VekMathDiagnostic Run(const VekMathIntervalND& domain, const double* start, const double* direction,
                        VekMathSetOfPointsND& track) override;
  // Along a direction no place between both may lie beside the target. A line is passed in steps that grow with its
  // distance from there.
  bool ValidateNextPoint(const double* x1, const double* x2, const double* T1, const double* T2) override;

 private:
  struct Place {  // of both curves, without what lies along the direction
    double x[2];
    VekMathVector gap;                 // from C1 to C2
    VekMathVector along;               // C1'
    VekMathVector tangent, curvature;  // C2', C2''
  };
  struct Pair {
    double x[2];
    VekMathVector gap;
  };
  const Place& At(const double* x);
  void EvalTarget(const VekCrvParam& at, const VekMathPoint& from, Place& place) const;
  Pair FindPairBetween(const Pair& a, const Pair& b, int held, double at);
  double GetBulge(const Pair& a, const Pair& b) const;
  bool StaysOnTarget(const Pair& a, const Pair& b);
  bool StepOver(const VekMathSetOfPointsND& track, double* next, double* along);
  bool IsLongStep(const double* x1, const double* x2);
  double GetTurn(const double* x);  // C1 is at the centre of curvature for 0, on C2 for 1

  const VekCurve* const curves_[2];
  const std::optional<VekMathVector> direction_;
  const bool isConstrained_;
  const double resolution_;
  double speeds_[2];                  // mean length in space of a unit of each parameter
  double longestStep_;                // along each curve, in space
  double longestOnLine_ = 0;          // far from the target, when a line is projected
  std::vector<double> breaks_[2];     // where the formula of each curve changes; only along a direction
  std::vector<VekCrvParam> corners_;  // of the target: the ends of arcs behind which it may go on another way
  VekMathIntervalND domain_;
  double reach_;     // how far beside the target a solution may lie: a march needs one beyond its end
  double side_ = 1;  // of the centre of curvature, on which the march under way runs
  Place last_;       // evaluated last: tests ask for the same place again
};
