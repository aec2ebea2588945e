/*
 * Evaluates the dot product of a fixed direction with the first derivative of one curve arc, which
 * is zero where the tangent is perpendicular to the direction or vanishes. Create is the way to a
 * filled object: it constructs first, then sets the arc functions, direction and configuration.
 */
#include "pelmora/distance/VekEquationExtractSameTangent.h"

#include <memory>

#include "VekCurve.h"
#include "VekMathBernstein.h"
#include "VekMathInterval.h"
#include "VekReportIf.h"
#include "VekSoftwareConfiguration.h"

VekEquationExtractSameTangent* VekEquationExtractSameTangent::Create(VekSoftwareConfiguration* configuration,
                                                                     const VekMathVector& direction,
                                                                     const VekCurve* curve, int arc) {
  if (VekReportIf(!curve)) return nullptr;
  std::unique_ptr<VekEquationExtractSameTangent> made(
      new VekEquationExtractSameTangent(curve->GetToleranceObject(), 0, 1));
  curve->GetArcEquation(arc, made->c_[0], made->c_[1], made->c_[2]);
  made->direction_ = direction;
  made->configuration_ = VekConfigurationRef(configuration);
  return made.release();
}

void VekEquationExtractSameTangent::Eval(const double& t, int options, double* f, double* df, double* d2f) const {
  double value = 0, slope = 0;
  for (int i = 0; i < 3 && options & VekEvalUpToFirst; ++i) {
    double c, dc, d2c = 0;
    // The value is built from C' and the slope from C'', so the curve is asked for one order more
    // than the caller wants. d2c starts at 0 because the slope sum reads it even when only the
    // value is wanted.
    c_[i]->Eval(t, options & VekEvalFirst ? VekEvalUpToSecond : VekEvalUpToFirst, &c, &dc, &d2c);
    value += direction_[i] * dc, slope += direction_[i] * d2c;
  }
  if (options & VekEvalValue && f) *f = value;
  if (options & VekEvalFirst && df) *df = slope;
  if (options & VekEvalSecond && d2f) *d2f = EvalSecondDeriv(t);
}

bool VekEquationExtractSameTangent::GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const {
  out.SetConstant(0);
  for (int i = 0; i < 3; ++i) {
    VekMathBernstein part;
    // A coordinate without weight is skipped, so its lack of a Bernstein form does not fail the
    // whole.
    if (direction_[i] == 0) continue;
    if (!c_[i]->GetBernstein(interval, part) || !out.Add(part, direction_[i])) return false;
  }
  // The weighted sum is differentiated once, instead of each coordinate. The length converts from
  // the form's 0 to 1 range to the curve parameter.
  return out.Differentiate(interval.Length());
}
