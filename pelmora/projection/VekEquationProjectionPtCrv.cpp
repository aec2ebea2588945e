/*
 * Evaluates f(t) = (P - C(t)) * C'(t), which is zero where the vector from the curve to P is
 * orthogonal to the tangent, as at the foot of a perpendicular. The same f comes as plain numbers
 * with two derivatives, as ranges over an interval of t, and as a polynomial in Bernstein form,
 * out of the point p_ and the component functions c_. An incomplete equation gives zeros, and no
 * polynomial.
 */
#include "pelmora/projection/VekEquationProjectionPtCrv.h"

#include <array>

#include "VekCurve.h"
#include "VekFactoryTools.h"
#include "VekFunctionXReader.h"
#include "VekMathBernstein.h"
#include "VekMathInterval.h"
#include "VekMathPoint.h"
#include "pelmora/factories/ProjectionFactories.h"

// The reader at the end registers Read under the same 15, so change both together.
VekEquationProjectionPtCrv::VekEquationProjectionPtCrv(VekSoftwareConfiguration* configuration, const double point[3],
                                                       const VekMathFunctionX* x, const VekMathFunctionX* y,
                                                       const VekMathFunctionX* z, const VekTolerance& tolerance)
    : VekEquationPtCrv(configuration, point, x, y, z, tolerance, 15) {}

// The temporary array dies when the delegated constructor returns, so its coordinates have to be
// taken before that.
VekEquationProjectionPtCrv::VekEquationProjectionPtCrv(VekSoftwareConfiguration* configuration,
                                                       const VekMathPoint& point, const VekMathFunctionX* x,
                                                       const VekMathFunctionX* y, const VekMathFunctionX* z,
                                                       const VekTolerance& tolerance)
    : VekEquationProjectionPtCrv(configuration, std::array{point[0], point[1], point[2]}.data(), x, y, z, tolerance) {}

VekMathFunctionX* VekCreateEquationProjectionPtCrv(VekSoftwareConfiguration* configuration,
                                                   const VekTolerance& tolerance, const double point[3],
                                                   const VekCurve* curve, int arc) {
  if (VekReportMissing(curve) || VekReportMissingItems(3, point)) return nullptr;
  const VekMathFunctionX *x, *y, *z;
  curve->GetArcEquation(arc, x, y, z);
  return new VekEquationProjectionPtCrv(configuration, point, x, y, z, tolerance);
}

void VekEquationProjectionPtCrv::Eval(const double& t, int options, double* f, double* df, double* d2f) const {
  // Even the value needs C', and either derivative needs C''. The third derivative is asked for
  // separately, only when f'' is wanted.
  const int orders = !IsComplete() ? 0 : options & (VekEvalFirst | VekEvalSecond) ? 7 : 3;
  double value = 0, first = 0, second = 0;
  for (int i = 0; i < 3 && orders; ++i) {
    double c = 0, dc = 0, d2c = 0;
    c_[i].Eval(t, orders, &c, &dc, &d2c);
    const double d = p_[i] - c;
    // As P - C has the derivative -C', f' = d * C'' - C' * C'. For C = (t, 0, 0) and P = (2, 1,
    // 0), f = 2 - t and f' = -1, with the root at t = 2.
    value += d * dc, first += d * d2c - dc * dc;
    if (options & VekEvalSecond) second += d * c_[i].EvalThirdDeriv(t) - 3 * dc * d2c;
  }
  if (options & VekEvalValue && f) *f = value;
  if (options & VekEvalFirst && df) *df = first;
  if (options & VekEvalSecond && d2f) *d2f = second;
}

VekMathInterval VekEquationProjectionPtCrv::Eval(const VekMathInterval& t) const {
  VekMathInterval sum(0, 0);
  if (!IsComplete()) return sum;
  for (int i = 0; i < 3; ++i) {
    VekMathInterval c, dc;
    c_[i].Eval(t, VekEvalRange | VekEvalFirstRange, &c, &dc, nullptr);
    // For a component c = t over [0, 1] and p = 2, c - p is [-2, -1] and the sum becomes [1, 2].
    // In general c and dc vary as if independent, so the range may be wider than that of f.
    sum = sum - (c - p_[i]) * dc;
  }
  return sum;
}

VekMathInterval VekEquationProjectionPtCrv::EvalFirstDeriv(const VekMathInterval& t) const {
  VekMathInterval sum(0, 0);
  if (!IsComplete()) return sum;
  for (int i = 0; i < 3; ++i) {
    VekMathInterval c, dc, d2c;
    c_[i].Eval(t, VekEvalRange | VekEvalFirstRange | VekEvalSecondRange, &c, &dc, &d2c);
    sum = sum - (c - p_[i]) * d2c - square(dc);
  }
  return sum;
}

VekMathInterval VekEquationProjectionPtCrv::EvalSecondDeriv(const VekMathInterval& t) const {
  VekMathInterval sum(0, 0);
  if (!IsComplete()) return sum;
  for (int i = 0; i < 3; ++i) {
    VekMathInterval c, dc, d2c;
    c_[i].Eval(t, VekEvalRange | VekEvalFirstRange | VekEvalSecondRange, &c, &dc, &d2c);
    sum = sum - (c - p_[i]) * c_[i].EvalThirdDeriv(t) - 3. * (dc * d2c);
  }
  return sum;
}

bool VekEquationProjectionPtCrv::GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const {
  if (!IsComplete()) return false;
  for (int i = 0; i < 3; ++i) {
    VekMathBernstein part;
    if (!c_[i].GetBernstein(interval, part)) return false;
    VekMathBernstein slope = part;
    // The slope is a copy because Multiply changes part in place. Its sign is turned since part
    // becomes c - p, not p - c. Two cubic factors c give terms of degree 3 + 2 = 5.
    if (!slope.Differentiate(interval.Length())) return false;
    slope.Scale(-1);
    part.AddConstant(-p_[i]);
    if (!part.Multiply(slope)) return false;
    // The first component replaces whatever out held. After a failure in a later one, out holds a
    // partial sum, so it counts only when the answer is true.
    if (i == 0)
      out = part;
    else if (!out.Add(part))
      return false;
  }
  return true;
}

VekMathFunctionX* VekEquationProjectionPtCrv::Duplicate() const { return new VekEquationProjectionPtCrv(*this); }

VekEquationPtCrv* VekEquationProjectionPtCrv::Renew(const VekTolerance& tolerance) const {
  return new VekEquationProjectionPtCrv(configuration_.Get(), p_, &c_[0], &c_[1], &c_[2], tolerance);
}

VekMathFunctionX* VekEquationProjectionPtCrv::Read(VekMathStream& stream, const VekTolerance& tolerance) {
  Record r;
  if (!ReadRecord(stream, tolerance, r)) return nullptr;
  // The equation made here rests on functions that r owns and that die on return, so a deep copy
  // is handed out.
  return VekEquationProjectionPtCrv(nullptr, r.point, r.x.get(), r.y.get(), r.z.get(), tolerance).DeepDuplicate();
}
static const VekFunctionXReader reader(15, &VekEquationProjectionPtCrv::Read);
