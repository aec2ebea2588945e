/*
 * Evaluates a (x² + y²) - (b z + c) z - d and its first two derivatives along a curve given by
 * three coordinate functions; it is zero where the curve meets that quadric of revolution about
 * the z axis.
 */
#include "pelmora/extension/VekLineRevolEquationX.h"

#include <cmath>

VekLineRevolEquationX::VekLineRevolEquationX(VekSoftwareConfiguration*, const VekMathFunctionX* x,
                                             const VekMathFunctionX* y, const VekMathFunctionX* z, double a, double b,
                                             double c, double d, const VekTolerance& tolerance)
    : VekMathCombinedFunctionX(tolerance, 1), xyz_{x, y, z}, a_(a), b_(b), c_(c), d_(d) {
  // Scaling all four alike leaves the zeros where they are: 3, 0, 4, 0 becomes 0.6, 0, 0.8, 0.
  // Coefficients that are all zero stay so.
  const double norm = std::sqrt(a * a + b * b + c * c + d * d);
  if (norm > 0) a_ /= norm, b_ /= norm, c_ /= norm, d_ /= norm;
}

bool VekLineRevolEquationX::IsOption(int options) const {
  return (options & ~VekEvalUpToSecond) == 0 && xyz_[0]->IsOption(options) && xyz_[1]->IsOption(options) &&
         xyz_[2]->IsOption(options);
}

void VekLineRevolEquationX::Eval(const double& t, int options, double* f, double* first, double* second) const {
  // Each derivative also uses the lower ones of x, y and z, so these are evaluated even if the
  // caller wants only the highest.
  const int needed = options & VekEvalSecond ? 7 : options & VekEvalFirst ? 3 : 1;
  double x[3], d1[3] = {}, d2[3] = {};
  for (int k = 0; k < 3; ++k) xyz_[k]->Eval(t, needed, &x[k], &d1[k], &d2[k]);
  if (options & VekEvalValue) *f = a_ * (x[0] * x[0] + x[1] * x[1]) - (b_ * x[2] + c_) * x[2] - d_;
  if (options & VekEvalFirst) *first = 2 * a_ * (x[0] * d1[0] + x[1] * d1[1]) - (2 * b_ * x[2] + c_) * d1[2];
  if (options & VekEvalSecond)
    *second = 2 * a_ * (x[0] * d2[0] + d1[0] * d1[0] + x[1] * d2[1] + d1[1] * d1[1]) - 2 * b_ * d1[2] * d1[2] -
              (2 * b_ * x[2] + c_) * d2[2];
}
