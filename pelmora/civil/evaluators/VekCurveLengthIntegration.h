/*
 * Gets a curve's length as the integral of its speed: Integrate starts the inherited integration,
 * for which Eval supplies the speed at an abscissa.
 */
#pragma once

#include "VekMathIntegration.h"

class VekCivilCurveFunction;

// The length of a curve y(x), to rounding.
class VekCurveLengthIntegration : public VekMathIntegration {
 public:
  VekCurveLengthIntegration(VekSoftwareConfiguration* configuration, const VekCivilCurveFunction& curve)
      : VekMathIntegration(configuration, 1), curve_(curve) {}
  void Eval(const double& x, double* speed) const override;
  double Integrate(double from, double to);

 private:
  // Held by reference, so the curve function must outlive this object.
  const VekCivilCurveFunction& curve_;
};
