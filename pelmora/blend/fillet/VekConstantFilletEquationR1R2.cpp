#include "VekConstantFilletEquationR1R2.h"

void VekConstantFilletEquationR1R2::EvalConstraint(const double* x, double& g) {
  VekBlendContact contacts[2];
  for (int i = 0; i < 2; ++i) GetSides()[i].Eval(x + 2 * i, false, contacts[i]);
  const VekMathVector chord = contacts[1].P - contacts[0].P;
  g = -GetSides()[0].GetSide() * GetSides()[1].GetSide() * (chord * contacts[0].N) * (chord * contacts[1].N);
}
