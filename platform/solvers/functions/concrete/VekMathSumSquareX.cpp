/*
 * Adds up the squares of several functions, for points, intervals and Bernstein forms alike. Each
 * method starts from zero or from the first square and folds in one part after another.
 */
#include "VekMathSumSquareX.h"

#include "VekMathAttrScaleOption.h"
#include "VekMathBernstein.h"
#include "VekMathJets.h"

VekMathSumSquareX::VekMathSumSquareX(int n, const VekMathFunctionX* const* f) : VekMathCompositeFunction(n, f) {
  native_ = parts_.NativeOptions();
}

void VekMathSumSquareX::EvalJet(double t, int order, double* jet) const {
  for (int k = 0; k <= order; ++k) jet[k] = 0.0;
  for (int i = 0; i < parts_.Size(); ++i) {
    // Room for the value and three derivatives, so order must not exceed 3.
    double part[4];
    VekMathJet::Of(parts_[i], t, order, part);
    VekMathJet::AddSquare(part, order, jet);
  }
}

void VekMathSumSquareX::EvalJet(const VekMathInterval& t, int order, VekMathInterval* jet) const {
  for (int k = 0; k <= order; ++k) jet[k] = VekMathInterval();
  for (int i = 0; i < parts_.Size(); ++i) {
    VekMathInterval part[4];
    VekMathJet::Of(parts_[i], t, order, part);
    VekMathJet::AddSquare(part, order, jet);
  }
}

bool VekMathSumSquareX::GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const {
  // An empty sum is zero, as in EvalJet, and there is no first part to start from.
  if (parts_.Size() == 0) {
    out.SetConstant(0.0);
    return true;
  }
  // out itself gathers the sum, starting with the square of the first part. When a later part
  // fails, out holds an unfinished sum, which false tells the caller to ignore.
  if (!parts_[0].GetBernstein(interval, out) || !out.Square()) return false;
  for (int i = 1; i < parts_.Size(); ++i) {
    VekMathBernstein part;
    if (!parts_[i].GetBernstein(interval, part) || !part.Square() || !out.Add(part)) return false;
  }
  return true;
}

void VekMathSumSquareX::GetScaleOption(VekMathAttrScaleOption& out) const {
  // The first part alone stands for the scaling of the sum. Squaring doubles the power of the
  // value and leaves that of the variable.
  VekMathAttrScaleOption of(1, 1);
  if (parts_.Size()) parts_[0].GetScaleOption(of);
  out = VekMathAttrScaleOption(2 * of.GetCoordPowerScaleF(0), of.GetCoordPowerScaleX(0));
}
