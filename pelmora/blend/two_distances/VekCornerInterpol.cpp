/*
 * Puts a corner into each row, with its first and second derivatives, as the equation locates it,
 * and measures a section by its directions from both contacts to that corner.
 */
#include "VekCornerInterpol.h"

#include "VekConnectEquation.h"

void VekCornerInterpol::ComputeSection(const VekBlendMotion*, const VekBlendMotion*, double* X, double* dX,
                                       double* d2X) {
  VekBlendMotion corner;
  equation_->EvalCentre(X, dX, d2X, corner);
  corner.value.GetCoord(X + layout_.pole);
  corner.first.GetCoord(dX + layout_.pole);
  corner.second.GetCoord(d2X + layout_.pole);
}

void VekCornerInterpol::MeasureSection(const double* X, const VekBlendContact* contacts, double& squareLength,
                                       VekMathVector* directions) const {
  // Called for the square length: both directions are replaced below.
  VekConnectInterpol::MeasureSection(X, contacts, squareLength, directions);
  const VekMathVector corner(X + layout_.pole);
  for (int i = 0; i < 2; ++i) {
    directions[i] = corner - VekMathVector(X + layout_.contacts[i].point);
    directions[i] /= directions[i].Norm();
  }
}
