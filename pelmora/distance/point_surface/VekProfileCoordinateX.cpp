#include "VekProfileCoordinateX.h"

void VekProfileCoordinateX::Eval(const double& t, int options, double* f, double* df, double* d2f) const {
  const double* jet = profile_.Eval(piece_, t, options & 4 ? 2 : options & 2 ? 1 : 0)[coordinate_];
  if (options & 1 && f) *f = jet[0];
  if (options & 2 && df) *df = jet[1];
  if (options & 4 && d2f) *d2f = jet[2];
}

bool VekProfileCoordinateX::GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const {
  const double length = piece_.high - piece_.low;
  if (!piece_.hasForms || !(interval.Length() > 0)) return false;
  out = piece_.forms[coordinate_];
  const double from = (interval.GetMin() - piece_.low) / length, to = (interval.GetMax() - piece_.low) / length;
  if (from != 0 || to != 1) out.Restrict(from, to);
  return true;
}
