/*
 * Puts a memory of one point in front of a function of two variables. Point jets up to second
 * order pass through the memory; intervals, grids, third derivatives and Bernstein forms go
 * straight to the function and leave the memory as it is. The function is borrowed, except in a
 * deep duplicate, which owns its copy.
 */
#include "VekMathSingleMemoryXY.h"

#include <algorithm>
#include <memory>

#include "VekMathAttrScaleOption.h"
#include "VekMathBernsteinXY.h"
#include "VekMathInterval.h"
#include "VekMathJets.h"
#include "VekMathParts.h"

VekMathSingleMemoryXY::VekMathSingleMemoryXY(const VekMathFunctionXY* f) : f_(f) {
  // The evaluation methods use f_ without a check, so a null function is replaced here. owned_
  // stays false, and the destructor does not delete the replacement.
  if (!f_) {
    VekOzmnull();
    VekMathGetNeutralPart(f_);
  }
}

VekMathSingleMemoryXY::~VekMathSingleMemoryXY() {
  if (owned_) delete f_;
}

bool VekMathSingleMemoryXY::IsOption(int options) const { return f_->IsOption(options); }

// The count is 1 whatever the room given, so a caller can pass n = 0 to ask for it.
int VekMathSingleMemoryXY::GetDirectComponents(int n, const VekMathFunctionGeneral** components) const {
  if (n >= 1 && components) components[0] = f_;
  return 1;
}

void VekMathSingleMemoryXY::EvalJet(double x, double y, int order, double* jet) const {
  // A new point empties the memory; a NaN coordinate never compares equal and so is evaluated each
  // time.
  if (x != x_ || y != y_) x_ = x, y_ = y, known_ = -1;
  // A higher order at the same point is computed again from the value up, and a lower one is
  // copied. Asking for order 0, 1, then 0 evaluates twice. values_ has six places, so order must
  // not exceed 2.
  if (order > known_) VekMathJet::Of(*f_, x, y, order, values_), known_ = order;
  std::copy_n(values_, VekMathJet::kSize[order], jet);
}

void VekMathSingleMemoryXY::EvalJet(const VekMathInterval& x, const VekMathInterval& y, const VekTolerance& tolerance,
                                    int order, VekMathInterval* jet) const {
  VekMathJet::Of(*f_, x, y, tolerance, order, jet);
}

void VekMathSingleMemoryXY::EvalAllThirdDerivs(const double& x, const double& y, double& xxx, double& xxy, double& xyy,
                                               double& yyy) const {
  f_->EvalAllThirdDerivs(x, y, xxx, xxy, xyy, yyy);
}

void VekMathSingleMemoryXY::EvalGrid(int nx, const double* x, int ny, const double* y, int options, double* f,
                                     double* fx, double* fy, double* fxx, double* fxy, double* fyy) const {
  f_->EvalGrid(nx, x, ny, y, options, f, fx, fy, fxx, fxy, fyy);
}

// The duplicate borrows the same function and starts with an empty memory. If this object owns the
// function, the duplicate must not outlive it.
VekMathFunctionXY* VekMathSingleMemoryXY::Duplicate() const { return new VekMathSingleMemoryXY(f_); }

VekMathFunctionXY* VekMathSingleMemoryXY::DeepDuplicate() const { return DeepDuplicateWithTol(nullptr); }

VekMathFunctionXY* VekMathSingleMemoryXY::DeepDuplicateWithTol(const VekTolerance* tolerance) const {
  std::unique_ptr<VekMathFunctionXY> f(f_->DeepDuplicateWithTol(tolerance));
  auto* copy = new VekMathSingleMemoryXY(f.get());
  // Until here the pointer frees the function if creating the copy throws; owned_ then passes the
  // duty to the copy.
  f.release();
  copy->owned_ = true;
  return copy;
}

bool VekMathSingleMemoryXY::GetBernstein(const VekMathInterval2D& box, VekMathBernsteinXY& out) const {
  return f_->GetBernstein(box, out);
}

const VekTolerance& VekMathSingleMemoryXY::GetTolerance() const { return f_->GetTolerance(); }

void VekMathSingleMemoryXY::GetScaleOption(VekMathAttrScaleOption& out) const { f_->GetScaleOption(out); }
