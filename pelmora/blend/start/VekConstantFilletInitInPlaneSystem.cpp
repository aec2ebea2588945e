/*
 * Evaluates four equations in the surface parameters of two contacts, which hold where all are
 * zero. VekEvalCentres compares the two ball centres, and the last equation measures the given
 * place against the section plane of both contacts. Values and derivatives come from the same pair
 * of contacts.
 */
#include "VekConstantFilletInitInPlaneSystem.h"

#include "VekMathNxNFullMatrix.h"
#include "VekSectionPlane.h"

VekConstantFilletInitInPlaneSystem::VekConstantFilletInitInPlaneSystem(VekSoftwareConfiguration* configuration,
                                                                       const VekBlendSide& first,
                                                                       const VekBlendSide& second,
                                                                       const VekMathVector& place, double radius,
                                                                       const VekTolerance& tolerance)
    : VekMathSystem(configuration, tolerance, 4),
      sides_{first, second},
      place_(place),
      distances_{first.GetSide() * radius, second.GetSide() * radius} {}

void VekConstantFilletInitInPlaneSystem::Eval(const double* x, double* f, VekMathNxNFullMatrix* J) {
  VekBlendContact c[2];
  for (int i = 0; i < 2; ++i) sides_[i].Eval(x + 2 * i, J != nullptr, c[i]);
  VekEvalCentres(c[0], distances_[0], c[1], distances_[1], f, J);
  const VekSectionPlane plane(c[0], c[1]);
  if (f) f[3] = plane.Measure(place_);
  // A call for values alone ends here, since its contacts were evaluated without derivatives.
  if (!J) return;
  double d[4];
  plane.Derive(place_, d);
  for (int k = 0; k < 4; ++k) J->SetCoef(3, k, d[k]);
}
