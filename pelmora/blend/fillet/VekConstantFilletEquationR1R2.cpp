#include "VekConstantFilletEquationR1R2.h"

#include <algorithm>
#include <cmath>

#include "VekTolerance.h"

double VekConstantFilletEquationR1R2::FindHeights(const double* x, double* heights) const {
  // In small lengths. Where a blend runs into a point its sections lie as close to the supports: short ones may be off
  // by less.
  constexpr double kOff = 10;
  VekBlendContact contacts[2];
  for (int i = 0; i < 2; ++i) GetSides()[i].Eval(x + 2 * i, false, contacts[i]);
  const VekMathVector chord = contacts[1].P - contacts[0].P;
  heights[0] = chord * contacts[0].N * GetSides()[0].GetSide();
  heights[1] = -(chord * contacts[1].N) * GetSides()[1].GetSide();
  return kOff * tolerance_->Epsg() * std::min(1., chord.Norm() / GetWidest());
}

void VekConstantFilletEquationR1R2::EvalConstraint(const double* x, double& g) {
  double heights[2];
  const double off = FindHeights(x, heights);
  g = (heights[0] * heights[1] + off * (std::fabs(heights[0]) + std::fabs(heights[1]))) / tolerance_->Scale();
}

int VekConstantFilletEquationR1R2::IsSingularPoint(const double* x) {
  double heights[2];
  const double off = FindHeights(x, heights);
  return VekConstantFilletEquation::IsSingularPoint(x) || std::min(std::fabs(heights[0]), std::fabs(heights[1])) <= off;
}
