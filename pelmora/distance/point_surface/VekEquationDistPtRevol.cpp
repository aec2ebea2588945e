/*
 * Evaluates the squared distance in the half-plane as a sum of two squares, one across the axis
 * and one along it. EvalJet gives the value with its derivatives, and GetBernstein builds the same
 * sum in Bernstein form.
 */
#include "VekEquationDistPtRevol.h"

#include "VekMathBernstein.h"
#include "VekMathJets.h"

VekEquationDistPtRevol::VekEquationDistPtRevol(VekSoftwareConfiguration* configuration, double r, double h,
                                               const VekMathFunctionX& radius, const VekMathFunctionX& height,
                                               const VekTolerance& tolerance)
    : VekProfileEquation(configuration, tolerance, 2), radius_(&radius), height_(&height), r_(r), h_(h) {}

void VekEquationDistPtRevol::EvalJet(double t, int order, double* jet) const {
  double across[4], along[4];
  VekMathJet::Of(*radius_, t, order, across);
  VekMathJet::Of(*height_, t, order, along);
  across[0] -= r_, along[0] -= h_;
  // AddSquare adds to what is already there, so the sum has to start at zero. With R = 5, R' = 1
  // and r = 3, the first square adds 4 to the value and 2 * 2 * 1 = 4 to the slope.
  for (int k = 0; k <= order; ++k) jet[k] = 0;
  VekMathJet::AddSquare(across, order, jet);
  VekMathJet::AddSquare(along, order, jet);
}

double VekEquationDistPtRevol::EvalThirdDeriv(const double& t) const {
  double jet[4];
  EvalJet(t, 3, jet);
  return jet[3];
}

bool VekEquationDistPtRevol::GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const {
  VekMathBernstein along;
  // When this fails, out may already hold the radius form, so callers must not use it.
  if (!radius_->GetBernstein(interval, out) || !height_->GetBernstein(interval, along)) return false;
  out.AddConstant(-r_), along.AddConstant(-h_);
  return out.Square() && along.Square() && out.Add(along);
}
