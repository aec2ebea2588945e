/*
 * Combines two coordinate functions linearly and adds a constant, which gives one coordinate of
 * the mapped curve. The map is read once in the constructor, so later evaluation needs just three
 * numbers and the two parts.
 */
#include "VekMathTransfo2DFunctionX.h"

#include "VekMathBernstein.h"
#include "VekMathJets.h"
#include "VekMathTransformation2D.h"

VekMathTransfo2DFunctionX::VekMathTransfo2DFunctionX(const VekMathTransformation2D& map, const VekMathFunctionX* u,
                                                     const VekMathFunctionX* v, int output)
    : VekMathCompositeFunction({u, v}) {
  double c[6];  // by columns: a11, a21, a12, a22, t1, t2
  map.GetCoef(c);
  // Any output but 0 picks the second row: c[1], c[3] and c[5] instead of c[0], c[2] and c[4].
  const int row = output ? 1 : 0;
  a_ = c[row], b_ = c[2 + row], constant_ = c[4 + row];
  native_ = parts_.NativeOptions();
}

VekMathTransfo2DFunctionX::VekMathTransfo2DFunctionX(double a, double b, double constant, const VekMathFunctionX* u,
                                                     const VekMathFunctionX* v)
    : VekMathCompositeFunction({u, v}), a_(a), b_(b), constant_(constant) {
  native_ = parts_.NativeOptions();
}

void VekMathTransfo2DFunctionX::EvalJet(double t, int order, double* jet) const {
  double u[4], v[4];
  VekMathJet::Of(parts_[0], t, order, u);
  VekMathJet::Of(parts_[1], t, order, v);
  for (int k = 0; k <= order; ++k) jet[k] = a_ * u[k] + b_ * v[k];
  // The constant vanishes on derivation, so it enters the value alone.
  jet[0] += constant_;
}

void VekMathTransfo2DFunctionX::EvalJet(const VekMathInterval& t, int order, VekMathInterval* jet) const {
  VekMathInterval u[4], v[4];
  VekMathJet::Of(parts_[0], t, order, u);
  VekMathJet::Of(parts_[1], t, order, v);
  // u and v are bounded separately, so what they have in common does not cancel: for u = v = t on
  // [0, 1] with a = 1 and b = -1 the bound is [-1, 1], though the sum is 0.
  for (int k = 0; k <= order; ++k) jet[k] = a_ * u[k] + b_ * v[k];
  jet[0] = jet[0] + constant_;
}

bool VekMathTransfo2DFunctionX::GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const {
  VekMathBernstein v;
  if (!parts_[0].GetBernstein(interval, out) || !parts_[1].GetBernstein(interval, v)) return false;
  // Scaled before v is added, or a_ would multiply v's share too. Here the coefficients are
  // combined before any bound is taken, so common terms can cancel.
  out.Scale(a_);
  if (!out.Add(v, b_)) return false;
  out.AddConstant(constant_);
  return true;
}
