/*
 * Answers a combined request with one EvalJet call at the highest order asked for, skipping
 * outputs that are null.
 */
#include "VekProfileEquation.h"

void VekProfileEquation::Eval(const double& t, int options, double* f, double* df, double* d2f) const {
  double jet[3];
  EvalJet(t, options & VekEvalSecond ? 2 : options & VekEvalFirst ? 1 : 0, jet);
  if (options & VekEvalValue && f) *f = jet[0];
  if (options & VekEvalFirst && df) *df = jet[1];
  if (options & VekEvalSecond && d2f) *d2f = jet[2];
}
