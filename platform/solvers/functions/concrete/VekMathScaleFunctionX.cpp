#include "VekMathScaleFunctionX.h"

#include <memory>

#include "VekMathAttrScaleOption.h"
#include "VekMathBernstein.h"
#include "VekMathJets.h"

VekMathScaleFunctionX::VekMathScaleFunctionX(const VekMathFunctionX* f, double valueFactor, double variableFactor)
    : parts_(1, &f), valueFactor_(valueFactor), variableFactor_(variableFactor) {
  native_ = parts_.NativeOptions();
}

bool VekMathScaleFunctionX::IsAKindOf(const char* name) const {
  return SameName(name, "VekMathScaleFunctionX") || VekMathFunctionX::IsAKindOf(name);
}

int VekMathScaleFunctionX::GetDirectComponents(int n, const VekMathFunctionGeneral** components) const {
  return parts_.Components(n, components);
}

void VekMathScaleFunctionX::EvalJet(double t, int order, double* jet) const {
  VekMathJet::Of(parts_[0], variableFactor_ * t, order, jet);
  double factor = valueFactor_;
  for (int k = 0; k <= order; ++k, factor *= variableFactor_) jet[k] *= factor;
}

void VekMathScaleFunctionX::EvalJet(const VekMathInterval& t, int order, VekMathInterval* jet) const {
  VekMathJet::Of(parts_[0], variableFactor_ * t, order, jet);
  double factor = valueFactor_;
  for (int k = 0; k <= order; ++k, factor *= variableFactor_) jet[k] = factor * jet[k];
}

VekMathFunctionX* VekMathScaleFunctionX::Duplicate() const { return new VekMathScaleFunctionX(*this); }

VekMathFunctionX* VekMathScaleFunctionX::DeepDuplicateWithTol(const VekTolerance* tolerance) const {
  auto copy = std::make_unique<VekMathScaleFunctionX>(*this);
  copy->parts_.OwnCopies(tolerance);
  return copy.release();
}

bool VekMathScaleFunctionX::GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const {
  const VekMathInterval scaled(variableFactor_ * interval.GetMin(), variableFactor_ * interval.GetMax());
  if (!(variableFactor_ > 0.0) || !parts_[0].GetBernstein(scaled, out)) return false;
  out.Scale(valueFactor_);
  return true;
}

const VekTolerance& VekMathScaleFunctionX::GetTolerance() const { return parts_[0].GetTolerance(); }

void VekMathScaleFunctionX::GetScaleOption(VekMathAttrScaleOption& out) const { parts_[0].GetScaleOption(out); }
