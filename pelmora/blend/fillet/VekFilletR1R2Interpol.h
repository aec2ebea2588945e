#pragma once

#include "VekConicalFilletConnect.h"
#include "VekConnectInterpol.h"

class VekFilletR1R2Tool;

// Rows of a fillet with two radii: behind both contacts the centre, and the pole of the section.
class VekFilletR1R2Interpol : public VekConnectInterpol {
 public:
  static const VekBlendLayout kLayout;  // the unknowns, P1, P2, centre, pole
  static constexpr int kPole = 13;

  VekFilletR1R2Interpol(VekSoftwareConfiguration* configuration, const VekBlendSides& sides,
                        const VekFilletR1R2Tool& tool, VekConnectEquation* equation, const VekMathIntervalND& domain,
                        double length, double angle, const VekTolerance& tolerance, VekGeoFactory* factory);

 protected:
  void ComputeSection(const VekBlendMotion* points, const VekBlendMotion* normals, double* X, double* dX,
                      double* d2X) override;
  void MeasureSection(const double* X, const VekBlendContact* contacts, double& squareLength,
                      VekMathVector* directions) const override;

 private:
  const double radii_[2];
  const VekConicalFilletConnect sections_;
};
