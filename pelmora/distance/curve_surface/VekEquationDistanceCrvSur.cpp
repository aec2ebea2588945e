/*
 * Evaluates the squared distance between a curve point C(w) and a surface point S(u, v) as a
 * function of three unknowns, in the order w, u, v. Each coordinate supplies one component of the
 * gap C - S and of its derivatives, and the value, gradient and Hessian are then put together from
 * dot products.
 */
#include "pelmora/distance/VekEquationDistanceCrvSur.h"

#include <algorithm>
#include <cstring>

#include "VekMathFunctionX.h"
#include "VekMathFunctionXY.h"
#include "VekMathVector.h"
#include "VekOzmnull.h"

VekEquationDistanceCrvSur::VekEquationDistanceCrvSur(VekSoftwareConfiguration* configuration,
                                                     const VekTolerance& tolerance, const VekMathFunctionX* cx,
                                                     const VekMathFunctionX* cy, const VekMathFunctionX* cz,
                                                     const VekMathFunctionXY* sx, const VekMathFunctionXY* sy,
                                                     const VekMathFunctionXY* sz)
    : VekMathCombinedFunctionRN(3, configuration, &tolerance), curve_{cx, cy, cz}, surface_{sx, sy, sz} {}

const char* VekEquationDistanceCrvSur::IsA() const { return "VekEquationDistanceCrvSur"; }

bool VekEquationDistanceCrvSur::IsAKindOf(const char* name) const {
  return std::strcmp(name, "VekEquationDistanceCrvSur") == 0 || VekMathCombinedFunctionRN::IsAKindOf(name);
}

bool VekEquationDistanceCrvSur::IsOption(int options) const {
  if (options & ~kVekEvalKnown) return false;
  options = VekAddLowerOrders(options);
  return std::all_of(curve_, curve_ + 3, [&](const VekMathFunctionX* f) {
    if (!f) VekOzmnull();
    return f && f->IsOption(options);
  });
}

void VekEquationDistanceCrvSur::Eval(const double* x, int options, double* f, double* gradient, double* hessian) const {
  // Each mask includes the lower orders, because the gradient also needs the gap and the Hessian
  // needs the first derivatives.
  const int orders = options & VekEvalSecond ? 7 : options & VekEvalFirst ? 3 : 1;
  VekMathVector gap, along, bend, su, sv, suu, suv, svv;
  for (int c = 0; c < 3; ++c) {
    if (!curve_[c] || !surface_[c]) {
      VekOzmnull();
      if (f) *f = 0;
      return;
    }
    double on = 0, at = 0;
    curve_[c]->Eval(x[0], orders, &on, &along[c], &bend[c]);
    surface_[c]->Eval(x[1], x[2], orders, &at, &su[c], &sv[c], &suu[c], &suv[c], &svv[c]);
    gap[c] = on - at;
  }
  if (options & VekEvalValue) *f = gap.SquareNorm();
  // The surface enters the gap with a minus sign, hence the -2 for u and v.
  if (options & VekEvalFirst)
    gradient[0] = 2 * (gap * along), gradient[1] = -2 * (gap * su), gradient[2] = -2 * (gap * sv);
  if (!(options & VekEvalSecond)) return;
  hessian[0] = 2 * (along.SquareNorm() + gap * bend);
  // There is no gap term here, since w and u never occur in the same part of the gap. The matrix
  // is symmetric, so each mixed entry fills two places.
  hessian[1] = hessian[3] = -2 * (along * su);
  hessian[2] = hessian[6] = -2 * (along * sv);
  // With gap (0, 0, 5), su (1, 0, 0) and suu (0, 0, 1) this is 2 * (1 - 5) = -8: the entry can be
  // negative far from the surface.
  hessian[4] = 2 * (su.SquareNorm() - gap * suu);
  hessian[5] = hessian[7] = 2 * (su * sv - gap * suv);
  hessian[8] = 2 * (sv.SquareNorm() - gap * svv);
}
