/*
 * Answers for a function of two variables with both variables scaled alike and the value scaled
 * separately. The part is evaluated at the scaled point or box, then one shared helper corrects
 * the jet in place.
 */
#include "VekMathScaleFunctionXY.h"

#include "VekMathAttrScaleOption.h"
#include "VekMathBernsteinXY.h"
#include "VekMathInterval2D.h"
#include "VekMathJets.h"
#include "VekTolerance.h"

namespace {

// Multiplies each derivative by the variable's factor once for each order.
template <class T>
void Scale(double value, double variable, int order, T* jet) {
  // i is not reset, as kSize[k] counts the entries of all orders up to k. One power per order is
  // enough because both variables share the factor. With value 3 and variable 2, f is multiplied
  // by 3, fx and fy by 6, and fxx, fxy and fyy by 12.
  for (int k = 0, i = 0; k <= order; ++k, value *= variable)
    for (; i < VekMathJet::kSize[k]; ++i) jet[i] = value * jet[i];
}

}  // namespace

VekMathScaleFunctionXY::VekMathScaleFunctionXY(const VekMathFunctionXY* f, double valueFactor, double variableFactor)
    : VekMathCompositeFunction({f}), valueFactor_(valueFactor), variableFactor_(variableFactor) {
  native_ = parts_.NativeOptions();
}

void VekMathScaleFunctionXY::EvalJet(double x, double y, int order, double* jet) const {
  VekMathJet::Of(parts_[0], variableFactor_ * x, variableFactor_ * y, order, jet);
  Scale(valueFactor_, variableFactor_, order, jet);
}

void VekMathScaleFunctionXY::EvalJet(const VekMathInterval& x, const VekMathInterval& y, int order,
                                     VekMathInterval* jet) const {
  VekMathJet::Of(parts_[0], variableFactor_ * x, variableFactor_ * y, GetTolerance(), order, jet);
  Scale(valueFactor_, variableFactor_, order, jet);
}

bool VekMathScaleFunctionXY::GetBernstein(const VekMathInterval2D& box, VekMathBernsteinXY& out) const {
  const auto scaled = [this](const VekMathInterval& x) {
    return VekMathInterval(variableFactor_ * x.GetMin(), variableFactor_ * x.GetMax());
  };
  // The box is built end by end, so it keeps its orientation only for a positive factor. On false,
  // out is not to be used.
  if (!(variableFactor_ > 0.0) ||
      !parts_[0].GetBernstein(VekMathInterval2D(scaled(box.GetX()), scaled(box.GetY())), out))
    return false;
  out.Scale(valueFactor_);
  return true;
}

void VekMathScaleFunctionXY::GetScaleOption(VekMathAttrScaleOption& out) const { parts_[0].GetScaleOption(out); }
