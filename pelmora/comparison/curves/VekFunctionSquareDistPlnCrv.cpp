/*
 * Computes the squared height of a curve point above a plane, with derivatives by the chain rule
 * and as a Bernstein polynomial; the height is the dot product of C(t) minus the origin with the
 * normal.
 */
#include "VekFunctionSquareDistPlnCrv.h"

#include "VekMathBernstein.h"

VekFunctionSquareDistPlnCrv::VekFunctionSquareDistPlnCrv(const VekMathFunctionX* const* xyz, const VekMathPlane& plane,
                                                         const VekTolerance& tolerance)
    : VekMathCombinedFunctionX(tolerance, 2, 1),
      c_{xyz[0], xyz[1], xyz[2]},
      origin_(plane.GetOrigin()),
      normal_(plane.GetNormal()) {}

void VekFunctionSquareDistPlnCrv::Eval(const double& t, int options, double* f, double* df, double* d2f) const {
  double h = 0, dh = 0, d2h = 0;  // the height above the plane
  for (int i = 0; i < 3; ++i) {
    double c = 0, dc = 0, d2c = 0;
    // Each derivative needs the lower ones too: option 4 alone asks the coordinates for 7, as d2f
    // uses h, dh and d2h.
    c_[i]->Eval(t, options & 4 ? 7 : options & 2 ? 3 : 1, &c, &dc, &d2c);
    h += normal_[i] * (c - origin_[i]), dh += normal_[i] * dc, d2h += normal_[i] * d2c;
  }
  if (options & 1 && f) *f = h * h;
  if (options & 2 && df) *df = 2 * h * dh;
  if (options & 4 && d2f) *d2f = 2 * (dh * dh + h * d2h);
}

bool VekFunctionSquareDistPlnCrv::GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const {
  out.SetConstant(0);
  for (int i = 0; i < 3; ++i) {
    VekMathBernstein c;
    // Stops at the first coordinate without a Bernstein form, leaving out half built.
    if (!c_[i]->GetBernstein(interval, c)) return false;
    c.AddConstant(-origin_[i]);
    if (!out.Add(c, normal_[i])) return false;
  }
  return out.Square();
}
