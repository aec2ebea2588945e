/*
 * Turns the meeting of a line and a plane curve into finding the roots of one function of the
 * curve's parameter, which is 0 where the curve is on the line. SetCurve must come before
 * evaluation, as the coordinate functions start out null. FindRootsInRange solves and then sorts
 * out by place along the line, and FindClosestRoot chooses among what is left.
 */
#include "VekSignedDistancePLinePCrv.h"

#include <cmath>

#include "VekMathBernstein.h"
#include "VekMathInterval.h"
#include "VekMathSetOfPointsND.h"

using Self = VekSignedDistancePLinePCrv;

// The direction is kept at its given length, which scales values and abscissas alike: P = (0, 0),
// D = (0, 2) and the curve at (3, 4) give 3 * 2 = 6 and 4 * 2 = 8.
void Self::SetLine(const double point[2], const double direction[2]) {
  point_[0] = point[0], point_[1] = point[1];
  direction_.SetCoord(direction);
}

double Self::Eval(const double& t) const {
  return (x_->Eval(t) - point_[0]) * direction_[1] - (y_->Eval(t) - point_[1]) * direction_[0];
}
double Self::EvalFirstDeriv(const double& t) const {
  return x_->EvalFirstDeriv(t) * direction_[1] - y_->EvalFirstDeriv(t) * direction_[0];
}
double Self::EvalSecondDeriv(const double& t) const {
  return x_->EvalSecondDeriv(t) * direction_[1] - y_->EvalSecondDeriv(t) * direction_[0];
}
double Self::EvalThirdDeriv(const double& t) const {
  return x_->EvalThirdDeriv(t) * direction_[1] - y_->EvalThirdDeriv(t) * direction_[0];
}
VekMathInterval Self::Eval(const VekMathInterval& t) const {
  // x and y are bounded apart, so the interval holds the values of the function but may be wider
  // than their range.
  return (x_->Eval(t) - point_[0]) * direction_[1] - (y_->Eval(t) - point_[1]) * direction_[0];
}
VekMathInterval Self::EvalFirstDeriv(const VekMathInterval& t) const {
  return x_->EvalFirstDeriv(t) * direction_[1] - y_->EvalFirstDeriv(t) * direction_[0];
}
VekMathInterval Self::EvalSecondDeriv(const VekMathInterval& t) const {
  return x_->EvalSecondDeriv(t) * direction_[1] - y_->EvalSecondDeriv(t) * direction_[0];
}

bool Self::GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const {
  VekMathBernstein y;
  if (!x_->GetBernstein(interval, out) || !y_->GetBernstein(interval, y)) return false;
  // The constants must go in before the scaling, or P would not be multiplied by the direction.
  // `out` carries x on the way, so it may be changed even when y has no Bernstein form.
  out.AddConstant(-point_[0]), y.AddConstant(-point_[1]);
  out.Scale(direction_[1]);
  return out.Add(y, -direction_[0]);
}

VekMathFunctionX* Self::Duplicate() const {
  auto* copy = new VekSignedDistancePLinePCrv(*this);
  // Roots stay where they are, but values and abscissas of the copy differ from these unless the
  // direction had length 1 already. x_ and y_ are still borrowed.
  copy->direction_.Normalize();
  return copy;
}

VekMathDiagnostic Self::FindRootsInRange(const VekMathInterval& t, const VekMathInterval& range,
                                         std::vector<Root>& roots, const VekMathAttrList* attributes) const {
  roots.clear();
  VekMathSetOfPointsND found(1);
  const VekMathDiagnostic diagnostic = Solve(t, found, attributes, configuration_.Get());
  if (diagnostic != VekMathOK) return diagnostic;
  for (int i = 0; i < found.GetNumberOfPoints(); ++i) {
    const double at = found[i][0];
    const double abscissa = (x_->Eval(at) - point_[0]) * direction_[0] + (y_->Eval(at) - point_[1]) * direction_[1];
    // Both ends of the range count as inside.
    if (abscissa >= range.GetMin() && abscissa <= range.GetMax()) roots.push_back({at, abscissa});
  }
  return diagnostic;
}

VekMathDiagnostic Self::FindClosestRoot(const VekMathInterval& t, const VekMathInterval& range, bool& isFound,
                                        Root& root, const VekMathAttrList* attributes) const {
  isFound = false;
  std::vector<Root> roots;
  const VekMathDiagnostic diagnostic = FindRootsInRange(t, range, roots, attributes);
  // After a failure the list is empty and isFound stays false. Of two roots equally far from P,
  // such as -2 and 2, the first is kept.
  for (const Root& one : roots)
    if (!isFound || std::fabs(one.abscissa) < std::fabs(root.abscissa)) root = one, isFound = true;
  return diagnostic;
}
