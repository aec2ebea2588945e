#pragma once

#include "pelmora/intersection/VekCrvSurImplicitSystem.h"

// The equations of VekCrvSurImplicitSystem, but a march ends where curve and surface are farther apart than a distance.
// Steps depend on the curvature of the curve.
class VekCrvSurMarchingSystem : public VekCrvSurImplicitSystem {
 public:
  // `maxSteps` limits the steps in w, u and v, `stepLength` those in all three together. `minStep` is a length: the
  // shortest step, and a thirtieth of the stretch over which the bend of the curve may show.
  VekCrvSurMarchingSystem(VekSoftwareConfiguration*, const VekMathFunctionX* x, const VekMathFunctionX* y,
                          const VekMathFunctionX* z, const VekMathFunctionXY* X, const VekMathFunctionXY* Y,
                          const VekMathFunctionXY* Z, double maxDistance, const double maxSteps[3], double minStep,
                          const VekTolerance&, const VekMathAttrList*);
  VekCrvSurMarchingSystem(VekSoftwareConfiguration*, const VekMathFunctionX* x, const VekMathFunctionX* y,
                          const VekMathFunctionX* z, const VekMathFunctionXY* X, const VekMathFunctionXY* Y,
                          const VekMathFunctionXY* Z, double maxDistance, double stepLength, double minStep,
                          const VekTolerance&, const VekMathAttrList*);
  void EvalConstraint(const double* x, double& g, double* gradient) override;
  void EvalConstraint(const double* x, double& g) override;
  void EvalConstraintJacobian(const double* x, double* gradient) override;

 protected:
  double EvalStep(double minStep, double maxStep, const double* x, const double* tangent) override;

 private:
  double GetLongestStep(const double* tangent) const;
  double maxDistance_, minStep_, stepLength_;
  double maxSteps_[3];
};
