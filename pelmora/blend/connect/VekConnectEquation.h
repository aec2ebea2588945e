#pragma once

#include <vector>

#include "VekBlendSide.h"
#include "VekMathImplicitSystem.h"
#include "VekPassedPatches.h"
#include "VekSurfaceFeatures.h"

class VekMathSetOfPointsNDWithVectors;
struct VekMathArc;

// Base of the equations of all blends. Its unknowns are the parameters on the supports, and those of the kind; its
// solutions are the curves along which the supports are blended.
//
// A kind supplies Eval, and better EvalJacobian with it.
class VekConnectEquation : public VekMathImplicitSystem {
 public:
  VekConnectEquation(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance, int unknowns);

  // A start is good when its equations, which are lengths, are met within the resolution; marched points are corrected
  // to rounding.
  using VekMathImplicitSystem::IsNull;
  bool IsNull(const double* x, const double* f, double& norm, const VekMathNxNFullMatrix* J) override;
  // -1 when the track with the tangent t at x must be reversed to run in the wanted sense (+1, -1; 0: any).
  virtual int GetTangentOrientation(int sense, const double* x, const double* t) const;
  // A constraint may allow either side of something, as the two sides of a face: from now on, that on which x lies.
  virtual void KeepSides(const double*) {}
  virtual bool IsOnKeptSides(const double*) const { return true; }
  // Whether its conditions say that places are one. Others are angles, too, told as lengths, which weigh less.
  virtual bool AreOfOneKind() const { return true; }
  virtual bool IsOnWantedSide(const double*) const { return true; }  // false: the caller asks for the other blend
  // A stretch of an unknown on which a size varies. Neither a step of a march nor an arc between two rows passes over
  // it unseen.
  struct Stretch {
    int unknown;
    double low, high;
    bool IsBetween(const double* x1, const double* x2) const;
  };
  void Watch(std::vector<Stretch> stretches) { watched_ = std::move(stretches); }
  const std::vector<Stretch>& GetWatched() const { return watched_; }
  // Creases of supports, by the unknowns of the equation. Behind them lie other solutions: no step leads over one and
  // back, as if the blend went on without a gap.
  void Watch(std::vector<VekCrease> creases) { creases_ = std::move(creases); }
  // Patches of surfaces and arcs of curves, by the unknowns of the equation. A step that passes whole ones is looked at
  // in each: the solution may turn aside there, and leave a support.
  void Watch(VekPassedPatches patches) { patches_ = std::move(patches); }
  void WatchAs(const VekConnectEquation& other);  // for an equation with the same unknowns
  // Whether the arc between two solutions with unit tangents follows the solution, as far as a march may miss it.
  bool IsMetBetween(const double* x1, const double* t1, const double* x2, const double* t2);
  bool IsCreaseBetween(const double* x1, const double* x2) const;
  bool ValidateNextPoint(const double* x1, const double* x2, const double* t1, const double* t2) override;
  // Why the constraint ends a track at x, as a piece reports it.
  virtual int GetEndCode(const double*) const { return 0; }
  // Before sections are made along a track, for kinds whose sections depend on more than their own place.
  virtual void PrepareSections(const VekMathSetOfPointsNDWithVectors&) {}
  // How the centre of the sections moves when the unknowns do; for kinds with arcs.
  virtual void EvalCentre(const double* /*x*/, const double* /*d1*/, const double* /*d2*/, VekBlendMotion&) const {}
  virtual VekMathVector LocateCentre(const double* x) const;  // just where it is
  // How the solution through x with the unit tangent t bends: exact, and from the patches of x alone, so that it stays
  // right beside a place where the curvature of a support jumps. False where the solution is singular, and for kinds
  // that do not provide it.
  bool EvalSecondDerivative(const double* x, const double* t, double* d2);

 protected:
  // The second derivatives of the equations along the straight line x + s t, at s = 0.
  virtual bool EvalBend(const double* x, const double* t, double* bend) const;
  // Conditions are lengths, and unknowns nearly so. Where all slopes of a condition are almost 0, it is met all around.
  // Then its slopes are rounding, and define no tangent.
  void ComputePseudoNorm(double&, double& norm) override { norm = norm < kLeastSlope ? kLeastSlope : norm; }
  void SetArc(const double* x1, const double* t1, const double* x2, const double* t2, VekMathArc& arc) const;
  bool IsMet(const VekMathArc& arc, double s);
  double nullLength_;

 private:
  static constexpr double kLeastSlope = 1e-4;
  std::vector<Stretch> watched_;
  std::vector<VekCrease> creases_;
  VekPassedPatches patches_;
};
