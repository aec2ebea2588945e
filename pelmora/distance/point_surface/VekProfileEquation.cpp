#include "VekProfileEquation.h"

void VekProfileEquation::Eval(const double& t, int options, double* f, double* df, double* d2f) const {
  double jet[3];
  EvalJet(t, options & 4 ? 2 : options & 2 ? 1 : 0, jet);
  if (options & 1 && f) *f = jet[0];
  if (options & 2 && df) *df = jet[1];
  if (options & 4 && d2f) *d2f = jet[2];
}
