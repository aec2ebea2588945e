/*
 * Describes a fillet with variable radius to code that knows only G1DeformationBlendHooks: it
 * keeps a spine and a radius law, and makes a new equation or interpolator from them for each
 * call.
 */
#pragma once

#include "G1DeformationBlendHooks.h"

class VekTolerance;

// For fillets whose radius follows a law along a spine, by the spine's own parameter.
class G1DeformationVariableFilletHooks : public G1DeformationBlendHooks {
 public:
  G1DeformationVariableFilletHooks(VekSoftwareConfiguration* configuration, const VekCurve* spine,
                                   const VekMathFunctionX& radius, const VekTolerance& tolerance)
      : configuration_(configuration), spine_(spine), radius_(radius), tolerance_(tolerance) {}
  double GetRadius(const double* row) const override;
  // Points to the caller's own law, not to a copy.
  const VekMathFunctionX* GetRadiusLaw() const override { return &radius_; }
  std::unique_ptr<VekConnectEquation> CreateEquation(const VekBlendSide* sides) const override;
  std::unique_ptr<VekConnectInterpol> CreateInterpolator(const VekBlendSide* sides, VekConnectEquation& equation,
                                                         const VekMathIntervalND& domain) const override;

 private:
  VekSoftwareConfiguration* const configuration_;
  const VekBlendSide spine_;
  // Held by reference, like the tolerance, so both must outlive this object.
  const VekMathFunctionX& radius_;
  const VekTolerance& tolerance_;
};
