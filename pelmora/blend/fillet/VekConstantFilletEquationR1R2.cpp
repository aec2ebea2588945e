#include "VekConstantFilletEquationR1R2.h"

#include <algorithm>
#include <cmath>

#include "VekTolerance.h"

void VekConstantFilletEquationR1R2::EvalConstraint(const double* x, double& g) {
  VekBlendContact contacts[2];
  for (int i = 0; i < 2; ++i) GetSides()[i].Eval(x + 2 * i, false, contacts[i]);
  // As long as all sections lie in a support, there are none: their ends may be off by this many small lengths. Where a
  // blend runs into a point it lies as close to the supports: there short sections may be off by less.
  constexpr double kOff = 10;
  const VekMathVector chord = contacts[1].P - contacts[0].P;
  const double off = kOff * GetTolerance().Epsg() * std::min(1., chord.Norm() / GetWidest());
  const double heights[2] = {chord * contacts[0].N, chord * contacts[1].N};
  g = (-GetSides()[0].GetSide() * GetSides()[1].GetSide() * heights[0] * heights[1] -
       off * (std::fabs(heights[0]) + std::fabs(heights[1]))) /
      GetTolerance().Scale();
}
