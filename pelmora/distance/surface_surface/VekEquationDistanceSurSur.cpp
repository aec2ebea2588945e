/*
 * Gives the squared distance between a point on one surface and a point on another, as a function
 * of four variables: u and v on the first, then u and v on the second. Eval forms the vector
 * between the points and its derivatives, from which value, gradient and Hessian follow by the
 * product rule. The coordinate functions are kept as bare pointers and must outlive this object.
 */
#include "pelmora/distance/VekEquationDistanceSurSur.h"

#include <algorithm>
#include <cstring>

#include "VekMathFunctionXY.h"
#include "VekMathJets.h"
#include "VekMathVector.h"
#include "VekOzmnull.h"

VekEquationDistanceSurSur::VekEquationDistanceSurSur(VekSoftwareConfiguration* configuration,
                                                     const VekMathFunctionXY* x1, const VekMathFunctionXY* y1,
                                                     const VekMathFunctionXY* z1, const VekMathFunctionXY* x2,
                                                     const VekMathFunctionXY* y2, const VekMathFunctionXY* z2)
    : VekMathCombinedFunctionRN(4, nullptr, nullptr),
      surfaces_{{x1, y1, z1}, {x2, y2, z2}},
      configuration_(configuration) {}

const char* VekEquationDistanceSurSur::IsA() const { return "VekEquationDistanceSurSur"; }

bool VekEquationDistanceSurSur::IsAKindOf(const char* name) const {
  return std::strcmp(name, "VekEquationDistanceSurSur") == 0 || VekMathCombinedFunctionRN::IsAKindOf(name);
}

bool VekEquationDistanceSurSur::IsOption(int options) const {
  if (options & ~kVekEvalKnown) return false;
  // Eval needs the vector and its slopes for the second derivatives, so the lower orders are asked
  // for as well.
  options = VekAddLowerOrders(options);
  for (const auto& surface : surfaces_)
    for (const VekMathFunctionXY* f : surface) {
      if (!f) VekOzmnull();
      if (!f || !f->IsOption(options)) return false;
    }
  return true;
}

void VekEquationDistanceSurSur::Eval(const double* x, int options, double* f, double* gradient, double* hessian) const {
  const int order = options & VekEvalSecond ? 2 : options & VekEvalFirst ? 1 : 0;
  VekMathVector gap, slopes[4], bends[2][3];  // of the gap
  for (int s = 0; s < 2; ++s) {
    for (const VekMathFunctionXY* const coordinate : surfaces_[s])
      if (!coordinate) {
        VekOzmnull();
        // Only the value is set in this case; the gradient and the Hessian stay as the caller left
        // them.
        if (f) *f = 0;
        return;
      }
    VekMathVector jet[6];
    double numbers[18] = {};
    VekMathJet::Of(surfaces_[s], x[2 * s], x[2 * s + 1], order, numbers);
    // The minus sign for the second surface turns the sum below into a difference, and carries
    // over to its slopes and bends.
    for (int k = 0; k < 6; ++k) jet[k] = (s == 0 ? 1. : -1.) * VekMathVector(numbers + 3 * k);
    gap = gap + jet[0];
    std::copy_n(jet + 1, 2, slopes + 2 * s), std::copy_n(jet + 3, 3, bends[s]);
  }
  if (options & VekEvalValue) *f = gap.SquareNorm();
  for (int i = 0; i < 4 && (options & VekEvalFirst); ++i) gradient[i] = 2 * (gap * slopes[i]);
  // Row by row, 4 by 4. Variables of different surfaces have no common bend, so entry (0, 2) is
  // slopes alone, while (3, 2) adds bends[1][1], the mixed derivative of the second surface.
  for (int i = 0; i < 4 && (options & VekEvalSecond); ++i)
    for (int j = 0; j < 4; ++j)
      hessian[4 * i + j] = 2 * (slopes[i] * slopes[j] + (i / 2 == j / 2 ? gap * bends[i / 2][i % 2 + j % 2] : 0));
}
