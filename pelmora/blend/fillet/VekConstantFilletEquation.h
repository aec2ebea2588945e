#pragma once

#include <cmath>

#include "VekConnectEquation.h"
#include "VekTolerance.h"

class VekSurface;

// The contacts (u1, v1, u2, v2) of a ball that rolls along two surfaces: the centre seen from one, P1 + r N1, is the
// centre seen from the other. The sides give where the ball lies.
class VekConstantFilletEquation : public VekConnectEquation {
 public:
  VekConstantFilletEquation(VekSoftwareConfiguration* configuration, VekSurface* surface1, int side1,
                            VekSurface* surface2, int side2, double radius, const VekTolerance& tolerance)
      : VekConstantFilletEquation(configuration, surface1, side1, surface2, side2, radius, radius, tolerance) {}
  VekConstantFilletEquation(VekSoftwareConfiguration* configuration, const VekBlendSide* sides, double radius,
                            const VekTolerance& tolerance)
      : VekConstantFilletEquation(configuration, sides, radius, radius, tolerance) {}
  VekConstantFilletEquation(VekSoftwareConfiguration* configuration, const VekBlendSide* sides, double radius1,
                            double radius2, const VekTolerance& tolerance)
      : VekConnectEquation(configuration, tolerance, 4),
        sides_{sides[0], sides[1]},
        distances_{sides[0].GetSide() * radius1, sides[1].GetSide() * radius2} {}
  // A ball of another size on each support, around one centre.
  VekConstantFilletEquation(VekSoftwareConfiguration* configuration, VekSurface* surface1, int side1,
                            VekSurface* surface2, int side2, double radius1, double radius2,
                            const VekTolerance& tolerance);

  void Eval(const double* x, double* f) override;
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override;
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override;
  int IsSingularPoint(const double* x) override { return VekAreParallel(sides_, x); }
  double GetCrossingResidual() const override { return tolerance_->Epsg(); }
  int GetTangentOrientation(int sense, const double* x, const double* t) const override {
    return VekOrientAlong(sides_, sense, x, t);
  }

  void EvalCentre(const double* x, const double* d1, const double* d2, VekBlendMotion& centre) const override;

  const VekBlendSide* GetSides() const { return sides_; }

 protected:
  bool EvalBend(const double* x, const double* t, double* bend) const override;
  double GetWidest() const { return std::fabs(distances_[0]) + std::fabs(distances_[1]); }  // that a section may be

 private:
  const VekBlendSide sides_[2];
  const double distances_[2];  // of the centre from each support, along its normal
};
