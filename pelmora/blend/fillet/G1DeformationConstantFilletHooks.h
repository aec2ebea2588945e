#pragma once

#include "G1DeformationBlendHooks.h"

class VekTolerance;

class G1DeformationConstantFilletHooks : public G1DeformationBlendHooks {
 public:
  G1DeformationConstantFilletHooks(VekSoftwareConfiguration* configuration, double radius,
                                   const VekTolerance& tolerance)
      : configuration_(configuration), radius_(radius), tolerance_(tolerance) {}
  double GetRadius(const double*) const override { return radius_; }
  std::unique_ptr<VekConnectEquation> CreateEquation(const VekBlendSide* sides) const override;
  std::unique_ptr<VekConnectInterpol> CreateInterpolator(const VekBlendSide* sides, VekConnectEquation& equation,
                                                         const VekMathIntervalND& domain) const override;

 private:
  VekSoftwareConfiguration* const configuration_;
  const double radius_;
  const VekTolerance& tolerance_;
};
