/*
 * Computes the squared distance from a point to a curve given by three coordinate functions, f(t)
 * = sum of (c_i(t) - p_i)^2, with its derivatives, interval bounds and Bernstein form. The point
 * and the functions are held by the base class, and SetPoint moves the point without touching the
 * functions. An equation that lacks a function gives zeros for numbers, hands an interval back
 * unchanged and has no Bernstein form. Read rebuilds a streamed equation under the type number 17,
 * which the constructor also passes to the base.
 */
#include "pelmora/distance/VekEquationDistancePtCrv.h"

#include <array>

#include "VekFunctionXReader.h"
#include "VekMathBernstein.h"
#include "VekMathInterval.h"
#include "VekMathPoint.h"
#include "VekOzmVersionLevels.h"
#include "VekSoftwareConfiguration.h"

VekEquationDistancePtCrv::VekEquationDistancePtCrv(VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                                                   const VekMathFunctionX* x, const VekMathFunctionX* y,
                                                   const VekMathFunctionX* z, const VekTolerance& tolerance)
    : VekEquationPtCrv(configuration, std::array{point[0], point[1], point[2]}.data(), x, y, z, tolerance, 17) {
  if (GetOzmLevel(configuration, "") >= VekOzmVersionLevel_Sweep_XScaleR34GA)
    SetScaleOption(VekMathAttrScaleOption(2, 1));
}

void VekEquationDistancePtCrv::SetPoint(const VekMathPoint& point) { point.GetCoord(p_); }

bool VekEquationDistancePtCrv::IsOption(int options) const {
  if (!IsComplete() || options & ~0x7F) return false;
  return (VekAddLowerOrders(options) & ~c_.NativeOptions()) == 0;
}

void VekEquationDistancePtCrv::Eval(const double& t, int options, double* f, double* df, double* d2f) const {
  // The curve is evaluated once, with the highest order needed and those below it.
  const int orders = !IsComplete()             ? 0
                     : options & VekEvalSecond ? 7
                     : options & VekEvalFirst  ? 3
                                               : options & VekEvalValue;
  double value = 0, first = 0, second = 0;
  for (int i = 0; i < 3 && orders; ++i) {
    double c = 0, dc = 0, d2c = 0;
    c_[i].Eval(t, orders, &c, &dc, &d2c);
    const double d = c - p_[i];
    // These are f, f'/2 and f''/2; the factor 2 comes in on output. For the curve (t, 0, 0), the
    // point (1, 2, 0) and t = 3 the sums are 8, 2 and 1, so the results are 8, 4 and 2.
    value += d * d, first += d * dc, second += dc * dc + d * d2c;
  }
  if (options & VekEvalValue && f) *f = value;
  if (options & VekEvalFirst && df) *df = 2 * first;
  if (options & VekEvalSecond && d2f) *d2f = 2 * second;
}

double VekEquationDistancePtCrv::EvalThirdDeriv(const double& t) const {
  if (!IsComplete()) return 0;
  double sum = 0;
  for (int i = 0; i < 3; ++i) {
    double c, dc, d2c;
    c_[i].Eval(t, VekEvalUpToSecond, &c, &dc, &d2c);
    // Differentiating dc^2 + d * d2c gives 2 * dc * d2c from the first term and dc * d2c from the
    // second, hence the 3.
    sum += (c - p_[i]) * c_[i].EvalThirdDeriv(t) + 3 * dc * d2c;
  }
  return 2 * sum;
}

VekMathInterval VekEquationDistancePtCrv::Eval(const VekMathInterval& t) const {
  if (!IsComplete()) return t;
  VekMathInterval sum(0, 0);
  // Each coordinate is bounded on its own, so the sum can be wider than the true range: (t, 1 - t,
  // 0) against the origin on [0, 1] gives [0, 2], not [0.5, 1].
  for (int i = 0; i < 3; ++i) sum = sum + square(c_[i].Eval(t) - p_[i]);
  return sum;
}

VekMathInterval VekEquationDistancePtCrv::EvalFirstDeriv(const VekMathInterval& t) const {
  if (!IsComplete()) return t;
  VekMathInterval sum(0, 0);
  for (int i = 0; i < 3; ++i) {
    VekMathInterval c, dc;
    c_[i].Eval(t, VekEvalRange | VekEvalFirstRange, &c, &dc, nullptr);
    sum = sum + (c - p_[i]) * dc;
  }
  return 2. * sum;
}

VekMathInterval VekEquationDistancePtCrv::EvalSecondDeriv(const VekMathInterval& t) const {
  if (!IsComplete()) return t;
  VekMathInterval sum(0, 0);
  for (int i = 0; i < 3; ++i) {
    VekMathInterval c, dc, d2c;
    c_[i].Eval(t, VekEvalRange | VekEvalFirstRange | VekEvalSecondRange, &c, &dc, &d2c);
    sum = sum + square(dc) + (c - p_[i]) * d2c;
  }
  return 2. * sum;
}

bool VekEquationDistancePtCrv::GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const {
  if (!IsComplete()) return false;
  for (int i = 0; i < 3; ++i) {
    VekMathBernstein part;
    if (!c_[i].GetBernstein(interval, part)) return false;
    part.AddConstant(-p_[i]);
    if (!part.Square()) return false;
    if (i == 0)
      out = part;
    else if (!out.Add(part))
      return false;
  }
  return true;
}

VekMathFunctionX* VekEquationDistancePtCrv::Duplicate() const { return new VekEquationDistancePtCrv(*this); }

VekEquationPtCrv* VekEquationDistancePtCrv::Renew(const VekTolerance& tolerance) const {
  return new VekEquationDistancePtCrv(configuration_.Get(), VekMathPoint(p_), &c_[0], &c_[1], &c_[2], tolerance);
}

VekMathFunctionX* VekEquationDistancePtCrv::Read(VekMathStream& stream, const VekTolerance& tolerance) {
  Record r;
  if (!ReadRecord(stream, tolerance, r)) return nullptr;
  // The record owns the functions it has read and frees them on return, so the result must be a
  // deep copy with functions of its own.
  return VekEquationDistancePtCrv(nullptr, VekMathPoint(r.point), r.x.get(), r.y.get(), r.z.get(), tolerance)
      .DeepDuplicate();
}
static const VekFunctionXReader reader(17, &VekEquationDistancePtCrv::Read);
