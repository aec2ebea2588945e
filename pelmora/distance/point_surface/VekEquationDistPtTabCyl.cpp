/*
 * Evaluates the squared distance by projecting the offset from the point to the directrix on two
 * directions across the rulings and adding the squares. EvalJet and GetBernstein use the same two
 * directions, which the constructor derives once.
 */
#include "VekEquationDistPtTabCyl.h"

#include "VekMathAxis.h"
#include "VekMathBernstein.h"
#include "VekMathJets.h"

VekEquationDistPtTabCyl::VekEquationDistPtTabCyl(VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                                                 const VekMathVector& direction, const VekMathFunctionX& x,
                                                 const VekMathFunctionX& y, const VekMathFunctionX& z,
                                                 const VekTolerance& tolerance)
    : VekProfileEquation(configuration, tolerance, 2), c_{&x, &y, &z}, p_(point) {
  VekMathFrameOf(direction, across_[0], across_[1]);
}

void VekEquationDistPtTabCyl::EvalJet(double t, int order, double* jet) const {
  double c[3][4];
  for (int i = 0; i < 3; ++i) {
    VekMathJet::Of(*c_[i], t, order, c[i]);
    c[i][0] -= p_[i];
  }
  for (int k = 0; k <= order; ++k) jet[k] = 0;
  // With rulings along z, the point (0, 0, 1000) and the directrix point (3, 4, 0), the squares
  // add up to 25 and the 1000 plays no part.
  for (const VekMathVector& across : across_) {
    double seen[4] = {};
    for (int k = 0; k <= order; ++k) seen[k] = across[0] * c[0][k] + across[1] * c[1][k] + across[2] * c[2][k];
    VekMathJet::AddSquare(seen, order, jet);
  }
}

double VekEquationDistPtTabCyl::EvalThirdDeriv(const double& t) const {
  double jet[4];
  EvalJet(t, 3, jet);
  return jet[3];
}

bool VekEquationDistPtTabCyl::GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const {
  VekMathBernstein seen[2];
  bool isFirst[2] = {true, true};
  for (int i = 0; i < 3; ++i) {
    // A coordinate that neither direction uses is passed over, so it need not have a Bernstein
    // form for the whole to succeed.
    if (across_[0][i] == 0 && across_[1][i] == 0) continue;
    VekMathBernstein part;
    if (!c_[i]->GetBernstein(interval, part)) return false;
    part.AddConstant(-p_[i]);
    for (int k = 0; k < 2; ++k) {
      if (across_[k][i] == 0) continue;
      // The first part that counts is copied and scaled, as there is no sum yet to add it to;
      // later parts are added with their weight.
      if (!isFirst[k]) {
        if (!seen[k].Add(part, across_[k][i])) return false;
        continue;
      }
      seen[k] = part;
      seen[k].Scale(across_[k][i]);
      isFirst[k] = false;
    }
  }
  if (!seen[0].Square() || !seen[1].Square() || !seen[0].Add(seen[1])) return false;
  // Only a complete result is written, so out keeps its former content on failure.
  out = seen[0];
  return true;
}
