#pragma once

#include <optional>

#include "VekConnectInterpol.h"

// Rows whose sections are arcs: behind the contacts their centre, and the opening angle from each contact to the next.
class VekArcInterpol : public VekConnectInterpol {
 public:
  static const VekBlendLayout kSurSur, kPtSur, kCrvSur;  // the unknowns, P1, P2, centre, angle
  static const VekBlendLayout kCrvCrv;                   // the unknowns, of which the centre is one, P1, P2, angle

  // `radius`: that of all sections. With it the centre follows from the supports, without it from the equation.
  VekArcInterpol(VekSoftwareConfiguration* configuration, const VekBlendLayout& layout, const VekBlendSides& sides,
                 std::optional<double> radius, VekConnectEquation* equation, const VekMathIntervalND& domain,
                 double length, double angle, const VekTolerance& tolerance);

 protected:
  void ComputeSection(const VekBlendMotion* points, const VekBlendMotion* normals, double* X, double* dX,
                      double* d2X) override;
  void MeasureSection(const double* X, const VekBlendContact* contacts, double& squareLength,
                      VekMathVector* directions) const override;

 private:
  VekBlendMotion FindCentre(const VekBlendMotion* points, const VekBlendMotion* normals, const double* X,
                            const double* dX, const double* d2X) const;
  void MeasureBall(const double* X, const VekBlendContact* contacts, const VekMathVector* arms,
                   double& squareLength) const;

  const std::optional<double> radius_;
};
