#pragma once

#include <functional>
#include <optional>

#include "VekConnectEquation.h"
#include "VekMathIntervalND.h"

class VekMathSetOfPointsND;

// A ball that is blocked: each support bends as the ball does, so that both touch it along a circle. It stands still
// while the contacts go along their circles; what lies between these is the blend, a part of a sphere. The fillet's own
// equation is solved by any pair of contacts then. This one holds where both stand at one azimuth of an axis between
// those of the circles: for circles that cross each other, from one crossing to the other; for others, all round.
//
// Its unknowns are those of the fillet: (u1, v1, u2, v2), and the place of a spine that the section's plane holds, if
// there is one.
class VekConnectSingularity : public VekConnectEquation {
 public:
  VekConnectSingularity(VekSoftwareConfiguration* configuration, const VekBlendSide& first, const VekBlendSide& second,
                        double radius, const VekMathIntervalND& domain, const VekTolerance& tolerance,
                        const VekBlendSide* spine = nullptr);
  // Whether a ball with the contacts x is blocked within the limits. Then the equation is ready. `mayMove`: the caller
  // does not need these contacts. A search may find any others first, so the contacts that decide which halves of the
  // circles are blended are then always the same ones, or those beside the spine.
  bool Start(const double* x, bool mayMove = false);
  // Whether the support bends like the ball somewhere, along u or v.
  static bool MayBlock(const VekBlendSide& side, double radius, const VekMathInterval& u, const VekMathInterval& v);
  // A start at each end of either circle within the limits, and one beside x; or at places all along the spine.
  void FindStarts(VekMathSetOfPointsND& starts);

  void Eval(const double* x, double* f) override;
  void EvalConstraint(const double* x, double& g) override;  // contacts have not changed sides
  int IsSingularPoint(const double*) override { return 0; }
  void EvalCentre(const double*, const double*, const double*, VekBlendMotion& centre) const override {
    centre = {centre_, {}, {}};
  }

 private:
  struct Circle {
    int moving = 0, fixed = 1;  // unknowns
    double at = 0;              // the fixed one's value
    VekMathVector normal;       // of its plane
  };
  bool FindCircle(const double* x, int support, Circle& circle) const;
  VekMathVector FindAxis(const VekMathVector* arms) const;   // a unit vector
  VekMathVector GetArm(const double* x, int support) const;  // from the centre to the contact
  double GetAzimuth(const VekMathVector& arm) const;
  VekMathVector GetArmOfSpine(double t) const;
  double FindNearest(const VekMathVector& arm, int support) const;  // the parameter along the circle
  void VisitZeros(int unknown, const std::function<double(double)>& gap, const std::function<void()>& use) const;
  void CompletePair(const double* x, int support, VekMathSetOfPointsND& starts);
  void FindStartsAlongSpine(double* x, VekMathSetOfPointsND& starts);
  void FindStartsAtEnds(double* x, VekMathSetOfPointsND& starts);

  const VekBlendSide sides_[2];
  const double radius_;
  const VekMathIntervalND domain_;
  const std::optional<VekBlendSide> spine_;
  Circle circles_[2];
  double start_[kMaxUnknowns];
  VekMathVector centre_, axis_, zero_;  // the azimuth counts from the third
  double order_ = 1;                    // +1: the second contact lies farther along the axis
};
