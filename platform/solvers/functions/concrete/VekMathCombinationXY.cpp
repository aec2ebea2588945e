/*
 * Evaluates a weighted sum of functions of two variables, at a point, over intervals, on a grid or
 * as a Bernstein form. Each way starts from the constant or the first part and then accumulates
 * the others with their coefficients. The grid version hands the whole grid to the parts, so that
 * they can use their own fast EvalGrid.
 */
#include "VekMathCombinationXY.h"

#include <algorithm>

#include "VekMathAttrScaleOption.h"
#include "VekMathBernsteinXY.h"
#include "VekMathJets.h"
#include "VekTolerance.h"

VekMathCombinationXY::VekMathCombinationXY(int n, const VekMathFunctionXY* const* f, const double* c, double constant)
    : VekMathCompositeFunction(n, f), c_(c, n), constant_(constant) {
  native_ = parts_.NativeOptions();
}

void VekMathCombinationXY::EvalJet(double x, double y, int order, double* jet) const {
  const int size = VekMathJet::kSize[order];
  std::fill_n(jet, size, 0.0);
  jet[0] = constant_;
  for (int i = 0; i < parts_.Size(); ++i) {
    // Ten values hold all partial derivatives up to order 3: 1 + 2 + 3 + 4.
    double part[10];
    VekMathJet::Of(parts_[i], x, y, order, part);
    for (int k = 0; k < size; ++k) jet[k] += c_[i] * part[k];
  }
}

void VekMathCombinationXY::EvalJet(const VekMathInterval& x, const VekMathInterval& y, int order,
                                   VekMathInterval* jet) const {
  const int size = VekMathJet::kSize[order];
  std::fill_n(jet, size, VekMathInterval());
  jet[0] = VekMathInterval(constant_, constant_);
  for (int i = 0; i < parts_.Size(); ++i) {
    VekMathInterval part[10];
    VekMathJet::Of(parts_[i], x, y, GetTolerance(), order, part);
    for (int k = 0; k < size; ++k) jet[k] = jet[k] + c_[i] * part[k];
  }
}

void VekMathCombinationXY::EvalGrid(int nx, const double* x, int ny, const double* y, int options, double* f,
                                    double* fx, double* fy, double* fxx, double* fxy, double* fyy) const {
  const int n = nx * ny;
  double* const out[6] = {f, fx, fy, fxx, fxy, fyy};
  // Option bit that requests each table of out: 1 for the value, 2 for first and 4 for second
  // derivatives.
  const int bits[6] = {1, 2, 2, 4, 4, 4};
  // One block for the six tables of a single part, kept apart from the running sums in out. For a
  // 3 by 2 grid n is 6, and fxy starts at 24.
  VekMathSmallArray<double, 1> room(6 * n);
  double* part[6];
  for (int k = 0; k < 6; ++k) {
    // A table counts only if its bit is set and the caller gave a pointer. Otherwise the part
    // receives null and the caller's table stays untouched.
    part[k] = options & bits[k] && out[k] ? room.Data() + k * n : nullptr;
    // Starting from the constant also gives the right result when there are no parts.
    if (part[k]) std::fill_n(out[k], n, k == 0 ? constant_ : 0.0);
  }
  for (int i = 0; i < parts_.Size(); ++i) {
    parts_[i].EvalGrid(nx, x, ny, y, options, part[0], part[1], part[2], part[3], part[4], part[5]);
    for (int k = 0; k < 6; ++k)
      if (part[k])
        for (int j = 0; j < n; ++j) out[k][j] += c_[i] * part[k][j];
  }
}

bool VekMathCombinationXY::GetBernstein(const VekMathInterval2D& box, VekMathBernsteinXY& out) const {
  if (parts_.Size() == 0) {
    out.SetConstant(constant_);
    return true;
  }
  // Stops at the first part without a Bernstein form on this box; out is then not a valid result.
  if (!parts_[0].GetBernstein(box, out)) return false;
  out.Scale(c_[0]);
  for (int i = 1; i < parts_.Size(); ++i) {
    VekMathBernsteinXY part;
    if (!parts_[i].GetBernstein(box, part) || !out.Add(part, c_[i])) return false;
  }
  // Comes last, so that the scaling by c_[0] does not touch the constant.
  out.AddConstant(constant_);
  return true;
}

void VekMathCombinationXY::GetScaleOption(VekMathAttrScaleOption& out) const {
  // Without parts there is nobody to ask, so the base class answers.
  parts_.Size() ? parts_[0].GetScaleOption(out) : VekMathFunctionXY::GetScaleOption(out);
}
