/*
 * Evaluates the squared length of direction x C'(t) for one curve arc, which is zero where the
 * tangent is parallel to the direction or vanishes. Create builds the object and then fills in the
 * arc functions, direction and configuration that the evaluations share. The single-order interval
 * methods all go through the interval Eval with options, so the formulas for bounds stand in one
 * place.
 */
#include "pelmora/distance/VekEquationExtractSameTangent3D.h"

#include <memory>

#include "VekCurve.h"
#include "VekMathBernstein.h"
#include "VekMathInterval.h"
#include "VekReportIf.h"
#include "VekSoftwareConfiguration.h"

VekEquationExtractSameTangent3D* VekEquationExtractSameTangent3D::Create(VekSoftwareConfiguration* configuration,
                                                                         const VekMathVector& direction,
                                                                         const VekCurve* curve, int arc) {
  if (VekReportIf(!curve)) return nullptr;
  std::unique_ptr<VekEquationExtractSameTangent3D> made(
      new VekEquationExtractSameTangent3D(curve->GetToleranceObject(), 0, 1));
  curve->GetArcEquation(arc, made->c_[0], made->c_[1], made->c_[2]);
  made->direction_ = direction;
  made->configuration_ = VekConfigurationRef(configuration);
  return made.release();
}

// Each order needs the next one of the curve.
bool VekEquationExtractSameTangent3D::IsOption(int options) const {
  if (options == 0) return true;
  if (options & 0x88 || !(options & 0xFF)) return false;
  // The shift turns each order asked for into the next one up: 0x05 becomes 0x0A. Bits 0x08 and
  // 0x80 are refused above because they would move to 0x10 and 0x100, out of their group of four.
  const int needed = (options & 0xFF) << 1;
  for (const VekMathFunctionX* c : c_)
    if (needed & ~VekMathNativeOptions(*c)) return false;
  return true;
}

void VekEquationExtractSameTangent3D::Eval(const double& t, int options, double* f, double* df, double* d2f) const {
  VekMathVector slope[3];  // C', C'', C'''
  for (int i = 0; i < 3; ++i) {
    double c;
    c_[i]->Eval(t, options & (VekEvalFirst | VekEvalSecond) ? VekEvalUpToSecond : VekEvalUpToFirst, &c, &slope[0][i],
                &slope[1][i]);
    // Eval of a coordinate goes no further than the second derivative, so C''' takes a call of its
    // own, made only when needed.
    if (options & VekEvalSecond) slope[2][i] = c_[i]->EvalThirdDeriv(t);
  }
  // dw has meaning only if a derivative was asked for, and only then is it read. For direction (0,
  // 0, 1) and C' = (3, 4, 5), w is (-4, 3, 0) and f is 25: the part of C' along the direction
  // drops out.
  const VekMathVector w = direction_ ^ slope[0], dw = direction_ ^ slope[1];
  if (options & VekEvalValue && f) *f = w * w;
  if (options & VekEvalFirst && df) *df = 2 * (w * dw);
  if (options & VekEvalSecond && d2f) *d2f = 2 * (dw * dw + w * (direction_ ^ slope[2]));
}

VekMathInterval VekEquationExtractSameTangent3D::Eval(const VekMathInterval& t) const {
  VekMathInterval f;
  Eval(t, VekEvalRange, &f, nullptr, nullptr);
  return f;
}

VekMathInterval VekEquationExtractSameTangent3D::EvalFirstDeriv(const VekMathInterval& t) const {
  VekMathInterval df;
  Eval(t, VekEvalFirstRange, nullptr, &df, nullptr);
  return df;
}

VekMathInterval VekEquationExtractSameTangent3D::EvalSecondDeriv(const VekMathInterval& t) const {
  VekMathInterval d2f;
  Eval(t, VekEvalSecondRange, nullptr, nullptr, &d2f);
  return d2f;
}

void VekEquationExtractSameTangent3D::Eval(const VekMathInterval& t, int options, VekMathInterval* f,
                                           VekMathInterval* df, VekMathInterval* d2f) const {
  VekMathInterval slope[3][3];  // C', C'', C''' by coordinate
  for (int i = 0; i < 3; ++i) {
    slope[0][i] = c_[i]->EvalFirstDeriv(t);
    if (options & (VekEvalFirstRange | VekEvalSecondRange)) slope[1][i] = c_[i]->EvalSecondDeriv(t);
    if (options & VekEvalSecondRange) slope[2][i] = c_[i]->EvalThirdDeriv(t);
  }
  // first and second gather half of each derivative. They are summed whatever the options are, but
  // a sum whose slopes were not filled is not handed out.
  VekMathInterval value(0, 0), first(0, 0), second(0, 0);
  for (int i = 0; i < 3; ++i) {
    const int j = (i + 1) % 3, k = (i + 2) % 3;
    // Gives coordinate i of direction x s; for i = 0 that is direction[1] * s[2] - direction[2] *
    // s[1].
    const auto cross = [&](const VekMathInterval s[3]) { return direction_[j] * s[k] - direction_[k] * s[j]; };
    const VekMathInterval w = cross(slope[0]), dw = cross(slope[1]);
    value = value + w * w;
    first = first + w * dw;
    second = second + dw * dw + w * cross(slope[2]);
  }
  if (options & VekEvalRange && f) *f = value;
  if (options & VekEvalFirstRange && df) *df = 2. * first;
  if (options & VekEvalSecondRange && d2f) *d2f = 2. * second;
}

// Each coordinate is differentiated before the cross product is formed, and the squares of its
// three components are then added. A cubic arc has slopes of degree 2 and so gives a result of
// degree 4. When this returns false, out may hold a partial sum.
bool VekEquationExtractSameTangent3D::GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const {
  VekMathBernstein slope[3];
  for (int i = 0; i < 3; ++i)
    if (!c_[i]->GetBernstein(interval, slope[i]) || !slope[i].Differentiate(interval.Length())) return false;
  out.SetConstant(0);
  for (int i = 0; i < 3; ++i) {
    const int j = (i + 1) % 3, k = (i + 2) % 3;
    VekMathBernstein w = slope[k];
    w.Scale(direction_[j]);
    if (!w.Add(slope[j], -direction_[k]) || !w.Square() || !out.Add(w)) return false;
  }
  return true;
}
