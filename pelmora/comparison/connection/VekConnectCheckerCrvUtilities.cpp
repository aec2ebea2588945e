/*
 * Finds, at one parameter of a curve, the first derivative that gives a tangent (order p) and the
 * first later one that leaves the tangent's line (order q), so that singular places still have a
 * direction. Run has to succeed before the results are asked for: the getters and FrenetBasis look
 * at valid_ to see what may be handed out, and SetParam clears it.
 */
#include "pelmora/comparison/VekConnectCheckerCrvUtilities.h"

#include <cmath>

#include "VekCurve.h"
#include "VekFactoryTools.h"
#include "VekMathCurvature.h"
#include "VekReportIf.h"
#include "VekToleranceOf.h"

// A derivative of order k is a length to the power 1 - k: times the scale to the power k - 1 it is a mere number.
static constexpr double kNull = 1e-9;

VekConnectCheckerCrvUtilities::VekConnectCheckerCrvUtilities(VekGeoFactory* factory, VekSoftwareConfiguration*,
                                                             const VekCurve* curve, const VekCrvLimits* limits,
                                                             const VekCrvParam* param)
    : factory_(factory), curve_(curve), limits_(limits), param_(param) {}

void VekConnectCheckerCrvUtilities::SetParam(const VekCrvParam* param) {
  param_ = param;
  valid_ = orientation_ = 0;
  p_ = q_ = -1;
  isLine_ = false;
}

void VekConnectCheckerCrvUtilities::SetComputationOption(int bits) { option_ = bits >= 8 ? 7 : bits; }

int VekConnectCheckerCrvUtilities::Run() {
  SetParam(param_);
  if (VekReportIf(VekIsMissing(factory_) || VekIsMissing(curve_) || !limits_ || !param_)) return 0;
  const double scale = VekToleranceOf(factory_).Scale();
  double rows[18];
  VekCrvParam place = *param_;
  // A parameter without a reference is rebuilt on the curve, because its arc and local parameter
  // are read next.
  if (!place.GetReference()) place = curve_->CreateParam(place.GetParam());
  curve_->EvalLocal(place.GetArc(), place.GetLocalParam(), 2 | 4 | 8 | 16, rows);
  VekMathVector numbers[kMaxOrder];
  // derivs_[k] holds order k + 1 and therefore takes the power k of the scale. A number that is
  // not finite ends the run.
  for (int k = 0; k < kMaxOrder; ++k) {
    derivs_[k].SetCoord(rows[3 * k + 3], rows[3 * k + 4], rows[3 * k + 5]);
    numbers[k] = derivs_[k] * std::pow(scale, k);
    if (!std::isfinite(numbers[k].SquareNorm())) return 0;
  }
  // At scale 1 the derivatives (0,0,0), (2,0,0), (0,6,0) give p = 2 and q = 3: the second sets the
  // tangent, the third leaves it.
  int p = 1;
  while (p <= kMaxOrder && !(numbers[p - 1].Norm() > kNull)) ++p;
  if (p > kMaxOrder) return 0;
  p_ = p;
  const VekMathVector tangent = numbers[p - 1] / numbers[p - 1].Norm();
  int q = p + 1;
  while (q <= kMaxOrder && !((numbers[q - 1] - tangent * (numbers[q - 1] * tangent)).Norm() > kNull)) ++q;
  // No later derivative leaves the tangent, so the curve counts as a line here. q_ is then a mere
  // bound, and GetQOrderDerivative hands out no derivative for it.
  isLine_ = q > kMaxOrder;
  q_ = isLine_ ? kMaxOrder : q;
  // At a cusp the curve arrives against an even derivative and leaves along it. The side of arrival counts, except at
  // the start of the limits.
  const bool arrives = place.GetParam() - 1e-4 * scale >= limits_->GetLowParam();
  orientation_ = arrives && p % 2 == 0 ? -1 : 1;
  // Each option includes the lower ones: 4 gives 7 and 2 gives 3.
  valid_ = option_ & 4 ? 7 : option_ & 2 ? 3 : option_ & 1;
  return 1;
}

VekMathVector VekConnectCheckerCrvUtilities::GetPOrderDerivative(int* p) const {
  if (p) *p = valid_ & 1 ? p_ : -1;
  return valid_ & 1 ? derivs_[p_ - 1] : VekMathVector();
}

VekMathVector VekConnectCheckerCrvUtilities::GetQOrderDerivative(int* q) const {
  if (q) *q = valid_ & 2 ? q_ : -1;
  return valid_ & 2 && !isLine_ ? derivs_[q_ - 1] : VekMathVector();
}

int VekConnectCheckerCrvUtilities::FrenetBasis(int sign, VekMathVector& T, VekMathVector& N, VekMathVector& B) const {
  if (!(valid_ & 2) || isLine_) return 0;
  const double scale = VekToleranceOf(factory_).Scale();
  // The turn is applied to the tangent's derivative alone. Both derivatives are scaled as in Run,
  // so that kNull means the same here.
  const double turn = (sign >= 1 ? 1 : -1) * orientation_;
  const int found = ComputeFrenetBasis(derivs_[p_ - 1] * (turn * std::pow(scale, p_ - 1)),
                                       derivs_[q_ - 1] * std::pow(scale, q_ - 1), T, N, kNull * kNull, 1);
  if (found) B = T ^ N;
  return found;
}
