#include "VekMathTransfo2DFunctionX.h"

#include <memory>

#include "VekMathBernstein.h"
#include "VekMathJets.h"
#include "VekMathTransformation2D.h"

VekMathTransfo2DFunctionX::VekMathTransfo2DFunctionX(const VekMathTransformation2D& map, const VekMathFunctionX* u,
                                                     const VekMathFunctionX* v, int output)
    : parts_({u, v}) {
  double c[6];  // by columns: a11, a21, a12, a22, t1, t2
  map.GetCoef(c);
  const int row = output ? 1 : 0;
  a_ = c[row], b_ = c[2 + row], constant_ = c[4 + row];
  native_ = parts_.NativeOptions();
}

VekMathTransfo2DFunctionX::VekMathTransfo2DFunctionX(double a, double b, double constant, const VekMathFunctionX* u,
                                                     const VekMathFunctionX* v)
    : parts_({u, v}), a_(a), b_(b), constant_(constant) {
  native_ = parts_.NativeOptions();
}

bool VekMathTransfo2DFunctionX::IsAKindOf(const char* name) const {
  return SameName(name, "VekMathTransfo2DFunctionX") || VekMathFunctionX::IsAKindOf(name);
}

int VekMathTransfo2DFunctionX::GetDirectComponents(int n, const VekMathFunctionGeneral** components) const {
  return parts_.Components(n, components);
}

void VekMathTransfo2DFunctionX::EvalJet(double t, int order, double* jet) const {
  double u[4], v[4];
  VekMathJet::Of(parts_[0], t, order, u);
  VekMathJet::Of(parts_[1], t, order, v);
  for (int k = 0; k <= order; ++k) jet[k] = a_ * u[k] + b_ * v[k];
  jet[0] += constant_;
}

void VekMathTransfo2DFunctionX::EvalJet(const VekMathInterval& t, int order, VekMathInterval* jet) const {
  VekMathInterval u[4], v[4];
  VekMathJet::Of(parts_[0], t, order, u);
  VekMathJet::Of(parts_[1], t, order, v);
  for (int k = 0; k <= order; ++k) jet[k] = a_ * u[k] + b_ * v[k];
  jet[0] = jet[0] + constant_;
}

VekMathFunctionX* VekMathTransfo2DFunctionX::Duplicate() const { return new VekMathTransfo2DFunctionX(*this); }

VekMathFunctionX* VekMathTransfo2DFunctionX::DeepDuplicateWithTol(const VekTolerance* tolerance) const {
  auto copy = std::make_unique<VekMathTransfo2DFunctionX>(*this);
  copy->parts_.OwnCopies(tolerance);
  return copy.release();
}

bool VekMathTransfo2DFunctionX::GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const {
  VekMathBernstein v;
  if (!parts_[0].GetBernstein(interval, out) || !parts_[1].GetBernstein(interval, v)) return false;
  out.Scale(a_);
  if (!out.Add(v, b_)) return false;
  out.AddConstant(constant_);
  return true;
}

const VekTolerance& VekMathTransfo2DFunctionX::GetTolerance() const { return parts_[0].GetTolerance(); }
