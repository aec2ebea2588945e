/*
 * Reads one coordinate's value and derivatives from a profile piece, either at a single t or as a
 * Bernstein form over an interval.
 */
#include "VekProfileCoordinateX.h"

void VekProfileCoordinateX::Eval(const double& t, int options, double* f, double* df, double* d2f) const {
  // One evaluation at the highest order asked for also yields the lower ones.
  const double* jet = profile_.Eval(piece_, t,
                                    options & VekEvalSecond  ? 2
                                    : options & VekEvalFirst ? 1
                                                             : 0)[coordinate_];
  if (options & VekEvalValue && f) *f = jet[0];
  if (options & VekEvalFirst && df) *df = jet[1];
  if (options & VekEvalSecond && d2f) *d2f = jet[2];
}

bool VekProfileCoordinateX::GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const {
  const double length = piece_.high - piece_.low;
  // The negated test also turns away an interval whose length is not a number.
  if (!piece_.hasForms || !(interval.Length() > 0)) return false;
  out = piece_.forms[coordinate_];
  // The stored form spans the whole piece, so the interval becomes fractions of it: 3 to 5 in a
  // piece from 2 to 6 gives 0.25 to 0.75.
  const double from = (interval.GetMin() - piece_.low) / length, to = (interval.GetMax() - piece_.low) / length;
  if (from != 0 || to != 1) out.Restrict(from, to);
  return true;
}
