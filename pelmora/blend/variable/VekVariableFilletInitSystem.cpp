/*
 * Evaluates a ball of fixed radius against two surfaces: three equations make the centres from
 * both contacts agree, and the fourth puts the given place in the section plane, whose derivatives
 * fill the last row.
 */
#include "VekVariableFilletInitSystem.h"

#include "VekMathNxNFullMatrix.h"
#include "VekSectionPlane.h"

void VekVariableFilletInitSystem::Eval(const double* x, double* f, VekMathNxNFullMatrix* J) {
  VekBlendContact contacts[2];
  for (int i = 0; i < 2; ++i) sides_[i].Eval(x + 2 * i, J != nullptr, contacts[i]);
  VekEvalCentres(contacts[0], sides_[0].GetSide() * radius_, contacts[1], sides_[1].GetSide() * radius_, f, J);
  const VekSectionPlane plane(contacts[0], contacts[1]);
  if (f) f[3] = plane.Measure(place_);
  if (!J) return;
  double d[4];
  plane.Derive(place_, d);
  for (int k = 0; k < 4; ++k) J->SetCoef(3, k, d[k]);
}
