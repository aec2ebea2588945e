#pragma once

#include "VekConnectInterpol.h"

// Rows of a fillet of constant radius: behind both contacts the centre of the ball and the opening angle of the
// section.
class VekConstantFilletInterpol : public VekConnectInterpol {
 public:
  static const VekBlendLayout kSurSur, kPtSur, kCrvSur;  // the unknowns, P1, P2, centre, angle
  static const VekBlendLayout kCrvCrv;                   // the unknowns, of which the centre is one, P1, P2, angle

  VekConstantFilletInterpol(VekSoftwareConfiguration* configuration, const VekBlendLayout& layout,
                            const VekBlendSides& sides, double radius, VekConnectEquation* equation,
                            const VekMathIntervalND& domain, double length, double angle,
                            const VekTolerance& tolerance);

 protected:
  void ComputeSection(const VekBlendMotion* points, const VekBlendMotion* normals, double* X, double* dX,
                      double* d2X) override;
  void MeasureSection(const double* X, const VekBlendContact* contacts, double& squareLength,
                      VekMathVector* directions) const override;

 private:
  const double radius_;
};
