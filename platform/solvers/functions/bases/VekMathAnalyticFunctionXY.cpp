/*
 * Takes the third derivatives from one jet of order 3 instead of computing a jet for each.
 */
#include "VekMathAnalyticFunctionXY.h"

void VekMathAnalyticFunctionXY::EvalAllThirdDerivs(const double& x, const double& y, double& xxx, double& xxy,
                                                   double& xyy, double& yyy) const {
  double jet[10];
  EvalJet(x, y, 3, jet);
  // Third order starts at 6, after 1 + 2 + 3 numbers of lower order.
  xxx = jet[6], xxy = jet[7], xyy = jet[8], yyy = jet[9];
}

void VekMathAnalyticFunctionXY::EvalUpToThirdDeriv(const double& x, const double& y, double* f, double* fx, double* fy,
                                                   double* fxx, double* fxy, double* fyy, double* fxxx, double* fxxy,
                                                   double* fxyy, double* fyyy) const {
  double jet[10];
  EvalJet(x, y, 3, jet);
  // The pointers follow the order of the jet, so one index serves both; null ones are skipped.
  double* const out[10] = {f, fx, fy, fxx, fxy, fyy, fxxx, fxxy, fxyy, fyyy};
  for (int i = 0; i < 10; ++i)
    if (out[i]) *out[i] = jet[i];
}
