#include "pelmora/distance/VekEquationDistanceSurSur.h"

#include <algorithm>
#include <cstring>

#include "VekMathFunctionXY.h"
#include "VekMathVector.h"
#include "VekOzmnull.h"

VekEquationDistanceSurSur::VekEquationDistanceSurSur(VekSoftwareConfiguration* configuration,
                                                     const VekMathFunctionXY* x1, const VekMathFunctionXY* y1,
                                                     const VekMathFunctionXY* z1, const VekMathFunctionXY* x2,
                                                     const VekMathFunctionXY* y2, const VekMathFunctionXY* z2)
    : VekMathFunctionRN(4, nullptr, nullptr), surfaces_{{x1, y1, z1}, {x2, y2, z2}}, configuration_(configuration) {}

const char* VekEquationDistanceSurSur::IsA() const { return "VekEquationDistanceSurSur"; }

bool VekEquationDistanceSurSur::IsAKindOf(const char* name) const {
  return std::strcmp(name, "VekEquationDistanceSurSur") == 0 || VekMathFunctionRN::IsAKindOf(name);
}

bool VekEquationDistanceSurSur::IsOption(int options) const {
  constexpr int kKnown = 0x77;
  if (options & ~kKnown) return false;
  if (options & VekEvalSecond) options |= VekEvalFirst;
  if (options & VekEvalSecondRange) options |= VekEvalRange | VekEvalFirstRange;
  if (options & VekEvalFirstRange) options |= VekEvalRange;
  for (const auto& surface : surfaces_)
    for (const VekMathFunctionXY* f : surface) {
      if (!f) VekOzmnull();
      if (!f || !f->IsOption(options)) return false;
    }
  return true;
}

void VekEquationDistanceSurSur::Eval(const double* x, int options, double* f, double* gradient, double* hessian) const {
  const int orders = options & VekEvalSecond ? 7 : options & VekEvalFirst ? 3 : 1;
  VekMathVector gap, slopes[4], bends[2][3];  // of the gap
  for (int c = 0; c < 3; ++c)
    for (int s = 0; s < 2; ++s) {
      if (!surfaces_[s][c]) {
        VekOzmnull();
        if (f) *f = 0;
        return;
      }
      double at = 0, d[5] = {};
      surfaces_[s][c]->Eval(x[2 * s], x[2 * s + 1], orders, &at, &d[0], &d[1], &d[2], &d[3], &d[4]);
      const double sign = s == 0 ? 1 : -1;
      gap[c] += sign * at;
      for (int k = 0; k < 2; ++k) slopes[2 * s + k][c] = sign * d[k];
      for (int k = 0; k < 3; ++k) bends[s][k][c] = sign * d[2 + k];
    }
  if (options & VekEvalValue) *f = gap.SquareNorm();
  for (int i = 0; i < 4 && (options & VekEvalFirst); ++i) gradient[i] = 2 * (gap * slopes[i]);
  for (int i = 0; i < 4 && (options & VekEvalSecond); ++i)
    for (int j = 0; j < 4; ++j)
      hessian[4 * i + j] = 2 * (slopes[i] * slopes[j] + (i / 2 == j / 2 ? gap * bends[i / 2][i % 2 + j % 2] : 0));
}

double VekEquationDistanceSurSur::Eval(const double* x) const {
  double f = 0;
  Eval(x, VekEvalValue, &f, nullptr, nullptr);
  return f;
}

double VekEquationDistanceSurSur::EvalFirstDeriv(const int& i, const double* x) const {
  double f, gradient[4] = {};
  if (i < 0 || i > 3) return 0;
  Eval(x, VekEvalUpToFirst, &f, gradient, nullptr);
  return gradient[i];
}

double VekEquationDistanceSurSur::EvalSecondDeriv(const int& i, const int& j, const double* x) const {
  double f, gradient[4], hessian[16] = {};
  if (i < 0 || i > 3 || j < 0 || j > 3) return 0;
  Eval(x, VekEvalUpToSecond, &f, gradient, hessian);
  return hessian[4 * i + j];
}
