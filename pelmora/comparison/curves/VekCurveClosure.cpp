/*
 * Tells whether a limited curve closes on itself, in position (G0), first derivative (G1) and
 * second derivative (G2). Each answer is computed on first request and kept until the limits
 * change or Run is called again. A higher grade asks for the lower ones first, because it can hold
 * only if they do.
 */
#include "pelmora/comparison/VekCurveClosure.h"

#include "VekCurve.h"
#include "VekFactoryTools.h"
#include "VekTolerance.h"

namespace {

// `unit` makes the product of the vectors a pure number, so that the answer does not depend on the model's scale.
bool AreParallel(const VekMathVector& a, const VekMathVector& b, double unit, const VekTolerance& tolerance) {
  // A vector of length 0 has no direction, so it counts as parallel to nothing.
  return a.Norm() > 0 && b.Norm() > 0 && (a ^ b).Norm() * unit <= tolerance.AngularTolerance();
}

}  // namespace

VekCurveClosure::VekCurveClosure(VekGeoFactory* factory, VekCurve* curve, const VekCrvLimits& limits)
    : VekCurveClosure(factory, nullptr, curve, limits) {}

VekCurveClosure::VekCurveClosure(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve,
                                 const VekCrvLimits& limits)
    : VekOzmOperator(factory), configuration_(configuration), curve_(curve), limits_(limits) {}

void VekCurveClosure::SetLimits(const VekCrvLimits& limits) {
  limits_ = limits;
  // The kept answers belong to the old limits and must be worked out again.
  g0_ = g1_ = g2_ = kUnknown;
}

int VekCurveClosure::Run() {
  // Set before the check, so that a missing curve is remembered as not closed.
  g0_ = 0;
  g1_ = g2_ = kUnknown;
  if (VekReportMissing(GetFactory(), curve_)) return 0;
  const double gap = curve_->EvalPoint(limits_.GetLow()).DistanceTo(curve_->EvalPoint(limits_.GetHigh()));
  return g0_ = gap <= GetModelTolerance().Resolution();
}

int VekCurveClosure::IsClosedG0() { return g0_ == kUnknown ? Run() : g0_; }
int VekCurveClosure::IsClosedG1() {
  // Called for its effect: ComputeG1Closure reads g0_, which must be known by then.
  IsClosedG0();
  return g1_ == kUnknown ? g1_ = ComputeG1Closure() : g1_;
}
int VekCurveClosure::IsClosedG2() {
  IsClosedG1();
  return g2_ == kUnknown ? g2_ = ComputeG2Closure() : g2_;
}

int VekCurveClosure::ComputeG1Closure() {
  if (VekReportMissing(GetFactory(), curve_) || g0_ != 1) return 0;
  return AreParallel(curve_->EvalFirstDeriv(limits_.GetLow()), curve_->EvalFirstDeriv(limits_.GetHigh()), 1,
                     GetModelTolerance());
}

int VekCurveClosure::ComputeG2Closure() {
  if (VekReportMissing(GetFactory(), curve_) || g0_ != 1 || g1_ != 1) return 0;
  VekMathVector start, end;
  curve_->Eval(limits_.GetLow(), VekCrvEvalCommand::EvalSecondDerivative, nullptr, nullptr, &start);
  curve_->Eval(limits_.GetHigh(), VekCrvEvalCommand::EvalSecondDerivative, nullptr, nullptr, &end);
  const VekTolerance& tolerance = GetModelTolerance();
  return AreParallel(start, end, tolerance.SquareScale(), tolerance);
}
