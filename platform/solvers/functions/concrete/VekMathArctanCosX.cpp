/*
 * Computes the function and its derivatives up to order 3, for numbers and for intervals. Both
 * versions build the derivatives of the inner cosine and of the outer arctangent separately and
 * let VekMathJet::Chain combine them.
 */
#include "VekMathArctanCosX.h"

#include <cmath>

#include "VekMathCosine.h"
#include "VekMathJets.h"

VekMathArctanCosX::VekMathArctanCosX(double A, double B, double C, double D, double E)
    : A_(A), B_(B), C_(C), D_(D), E_(E) {}

void VekMathArctanCosX::EvalJet(double t, int order, double* jet) const {
  const double cosine = B_ * std::cos(C_ * t + D_), sine = B_ * std::sin(C_ * t + D_);
  const double inner[4] = {cosine, -C_ * sine, -C_ * C_ * cosine, C_ * C_ * C_ * sine};
  const double u = cosine, w = 1.0 / (1.0 + u * u);
  // Derivatives of A atan(u) + E by u; at u = 1 they are A/2, -A/2 and A/2.
  const double outer[4] = {A_ * std::atan(u) + E_, A_ * w, -2.0 * A_ * u * w * w, A_ * (6.0 * u * u - 2.0) * w * w * w};
  VekMathJet::Chain(outer, inner, order, jet);
}

void VekMathArctanCosX::EvalJet(const VekMathInterval& t, int order, VekMathInterval* jet) const {
  VekMathInterval inner[4];
  double factor = B_;
  // Differentiating a cosine shifts it by a quarter turn and multiplies by C, so factor is B C^k.
  for (int k = 0; k <= order; ++k, factor *= C_) inner[k] = factor * VekMathCosineOf(C_ * t + (D_ + k * VekPIBY2));
  const VekMathInterval u = inner[0], w = reciprocal(square(u) + 1.0);
  // The arctangent increases, so the two ends of u bound it.
  const VekMathInterval atan = VekMathInterval::Outward(std::atan(u.GetMin()), std::atan(u.GetMax()));
  const VekMathInterval outer[4] = {A_ * atan + E_, A_ * w, (-2.0 * A_) * (u * square(w)),
                                    A_ * ((6.0 * square(u) - 2.0) * (w * square(w)))};
  VekMathJet::Chain(outer, inner, order, jet);
}

VekMathFunctionX* VekMathArctanCosX::Duplicate() const { return new VekMathArctanCosX(*this); }
