/*
 * Computes a surface point with its unit tangents and unit normal, and the derivatives of these in
 * u and v. Evaluate fetches the surface's derivatives up to the second order, builds the normal
 * and the tangents from them and passes each to MakeUnit. Along reads Su, Sv and second_, so
 * Evaluate must run before it.
 */
#include "VekMathSurfaceJet.h"

#include <cfloat>
#include <cmath>
#include <initializer_list>

#include "VekMathJets.h"

void VekMathCross3(const double* a, const double* b, double* out) {
  out[0] = a[1] * b[2] - a[2] * b[1];
  out[1] = a[2] * b[0] - a[0] * b[2];
  out[2] = a[0] * b[1] - a[1] * b[0];
}

void VekMathVectorJet::MakeUnit() {
  const double length = std::sqrt(VekMathDot3(x, x));
  if (!(length > DBL_MIN)) {
    for (int i = 0; i < 3; ++i) x[i] = du[i] = dv[i] = 0;
    return;
  }
  for (double& c : x) c /= length;
  // With x already unit, the derivative of x / |x| is (d - (d . x) x) / |x|, so x must be divided
  // first.
  for (double* d : {du, dv}) {
    const double along = VekMathDot3(d, x);
    for (int i = 0; i < 3; ++i) d[i] = (d[i] - along * x[i]) / length;
  }
}

void VekMathSurfaceJet::Evaluate(const VekMathFunctionXY* const* xyz, double u, double v) {
  double jet[18];
  VekMathJet::Of(xyz, u, v, 2, jet);
  for (int i = 0; i < 3; ++i) {
    P[i] = jet[i], Su[i] = jet[3 + i], Sv[i] = jet[6 + i];
    for (int k = 0; k < 3; ++k) second_[k][i] = jet[9 + 3 * k + i];
  }
  double a[3], b[3];
  VekMathCross3(Su, Sv, normal.x);
  VekMathCross3(second_[0], Sv, a);
  VekMathCross3(Su, second_[1], b);
  // Product rule: the u derivative of Su x Sv is Suu x Sv + Su x Suv.
  for (int i = 0; i < 3; ++i) normal.du[i] = a[i] + b[i];
  VekMathCross3(second_[1], Sv, a);
  VekMathCross3(Su, second_[2], b);
  for (int i = 0; i < 3; ++i) normal.dv[i] = a[i] + b[i];
  normal.MakeUnit();
  tangentU = Along(1, 0);
  tangentU.MakeUnit();
  tangentV = Along(0, 1);
  tangentV.MakeUnit();
}

VekMathVectorJet VekMathSurfaceJet::Along(double cu, double cv) const {
  VekMathVectorJet sum;
  for (int i = 0; i < 3; ++i) {
    sum.x[i] = cu * Su[i] + cv * Sv[i];
    sum.du[i] = cu * second_[0][i] + cv * second_[1][i];
    sum.dv[i] = cu * second_[1][i] + cv * second_[2][i];
  }
  return sum;
}
