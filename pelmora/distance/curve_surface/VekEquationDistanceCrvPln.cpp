/*
 * Gives the squared distance of a curve from a plane as a function of the curve parameter, with
 * derivatives, for numbers, intervals and Bernstein polynomials. Everything rests on the height
 * h(t) = normal · (C(t) - origin), which is a true distance only for a normal of length one.
 * `EvalHeight` yields h and its derivatives for both numbers and intervals, and the evaluators
 * apply the chain rule to h². The Bernstein form sums the same terms itself.
 */
#include "pelmora/distance/VekEquationDistanceCrvPln.h"

#include <algorithm>
#include <cmath>

#include "VekGivenArray.h"
#include "VekMathBernstein.h"
#include "VekMathJets.h"
#include "VekTolerance.h"

VekEquationDistanceCrvPln::VekEquationDistanceCrvPln(VekSoftwareConfiguration* configuration, const double origin[3],
                                                     const double normal[3], const VekMathFunctionX* x,
                                                     const VekMathFunctionX* y, const VekMathFunctionX* z,
                                                     const VekTolerance& tolerance)
    : VekMathCombinedFunctionX(tolerance, 2, 1), c_({x, y, z}), configuration_(configuration) {
  std::copy_n(VekGivenArray(origin), 3, origin_), std::copy_n(VekGivenArray(normal), 3, normal_);
  const auto isFlat = [&](int i) { return std::fabs(normal_[i]) < tolerance.RelativeEpsilon(); };
  // With a normal along one axis the other two coordinates add nothing, so the loops are narrowed
  // to that one. For the normal (0, 0, 1), `first_` and `last_` both become 2.
  for (const int axis : {2, 1, 0})
    if (isFlat((axis + 1) % 3) && isFlat((axis + 2) % 3)) {
      first_ = last_ = axis;
      break;
    }
}

bool VekEquationDistanceCrvPln::IsAKindOf(const char* name) const {
  return SameName(name, "VekEquationDistanceCrvPln") || VekMathCombinedFunctionX::IsAKindOf(name);
}

bool VekEquationDistanceCrvPln::IsOption(int options) const {
  return !(options & ~kVekEvalKnown) && (VekAddLowerOrders(options) & ~c_.NativeOptions()) == 0;
}

template <class T>
void VekEquationDistanceCrvPln::EvalHeight(const T& t, int order, T* height) const {
  std::fill_n(height, 3, T());
  for (int i = first_; i <= last_; ++i) {
    T c[4] = {};
    VekMathJet::Of(c_[i], t, order, c);
    // The origin is constant, so it shifts the value but none of the derivatives.
    c[0] = c[0] - origin_[i];
    for (int k = 0; k <= order; ++k) height[k] = height[k] + normal_[i] * c[k];
  }
}

void VekEquationDistanceCrvPln::Eval(const double& t, int options, double* f, double* df, double* d2f) const {
  double h[3];
  EvalHeight(t, options & VekEvalSecond ? 2 : options & VekEvalFirst ? 1 : 0, h);
  if (options & VekEvalValue && f) *f = h[0] * h[0];
  if (options & VekEvalFirst && df) *df = 2 * h[0] * h[1];
  // For h = 3, h' = 2 and h'' = 1 the results are 9, 12 and 2 * (4 + 3) = 14.
  if (options & VekEvalSecond && d2f) *d2f = 2 * (h[1] * h[1] + h[0] * h[2]);
}

VekMathInterval VekEquationDistanceCrvPln::Eval(const VekMathInterval& t) const {
  VekMathInterval h[3];
  EvalHeight(t, 0, h);
  return square(h[0]);
}

VekMathInterval VekEquationDistanceCrvPln::EvalFirstDeriv(const VekMathInterval& t) const {
  VekMathInterval h[3];
  EvalHeight(t, 1, h);
  return 2. * (h[0] * h[1]);
}

VekMathInterval VekEquationDistanceCrvPln::EvalSecondDeriv(const VekMathInterval& t) const {
  VekMathInterval h[3];
  EvalHeight(t, 2, h);
  return 2. * (square(h[1]) + h[0] * h[2]);
}

// False as soon as one coordinate has no Bernstein form or a sum or the square can't be built;
// `out` may then hold a partial result.
bool VekEquationDistanceCrvPln::GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const {
  out.SetConstant(0);
  for (int i = first_; i <= last_; ++i) {
    VekMathBernstein c;
    if (!c_[i].GetBernstein(interval, c)) return false;
    c.AddConstant(-origin_[i]);
    if (!out.Add(c, normal_[i])) return false;
  }
  return out.Square();
}
