/*
 * Answers the F and G queries of a 3x3 system by passing them to six coordinate functions: F_i
 * goes to the surface function i, G_i to the curve function i. The constructor stores the
 * functions and works out which options all six share, and IsOption reports that result. The
 * evaluation methods use the stored pointers directly, so they need all six to be present.
 */
#include "VekMathSystem3x3sImp.h"

#include "VekMathFunctionX.h"
#include "VekMathFunctionXY.h"
#include "VekMathInterval.h"
#include "VekMathInterval2D.h"
#include "VekMathIntervalND.h"
#include "VekReportIf.h"

VekMathSystem3x3sImp::VekMathSystem3x3sImp(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                                           const VekMathFunctionXY* X, const VekMathFunctionXY* Y,
                                           const VekMathFunctionXY* Z, const VekMathFunctionX* x,
                                           const VekMathFunctionX* y, const VekMathFunctionX* z)
    : VekMathSystem3x3s(configuration, tolerance), surface_{X, Y, Z}, curve_{x, y, z} {
  // Must be settled before the loop below, which dereferences all six pointers. On the early
  // return native_ stays 0, so IsOption then refuses every nonzero option.
  complete_ = X && Y && Z && x && y && z;
  if (VekReportIf(!complete_)) return;
  native_ = 0xFF;
  // 0xFF is the neutral start for the AND. One function without a bit removes it for the system,
  // so box discarding by intervals (16) needs all six to offer it.
  for (int i = 0; i < 3; ++i) native_ &= VekMathNativeOptions(*surface_[i]) & VekMathNativeOptions(*curve_[i]);
}

const char* VekMathSystem3x3sImp::IsA() const { return "VekMathSystem3x3sImp"; }
// True only if no requested bit is absent from native_: with native_ = 3, option 2 gives true and
// option 6 gives false, because bit 4 is left over.
bool VekMathSystem3x3sImp::IsOption(int option) const { return (option & ~native_) == 0; }

VekMathInterval VekMathSystem3x3sImp::EvalEquationF(int i, const VekMathInterval& u, const VekMathInterval& v) const {
  return surface_[i]->Eval(u, v, *tolerance_);
}
void VekMathSystem3x3sImp::EvalEquationF(int i, const VekMathIntervalND& box, const int counts[2], double* values,
                                         double* derivU, double* derivV) const {
  // The pointers decide what is computed: values with derivV alone give 1 | 2 = 3, and the null
  // derivU is passed on as it is.
  const int option = (values ? 1 : 0) | (derivU || derivV ? 2 : 0);
  // Intervals 0 and 1 of the box are u and v; F does not depend on w, so no further interval is
  // read.
  surface_[i]->EvalGrid(VekMathInterval2D(box.GetInterval(0), box.GetInterval(1)), counts, option, values, derivU,
                        derivV, nullptr, nullptr, nullptr);
}
void VekMathSystem3x3sImp::EvalEquationF(int i, const VekMathIntervalND& box, const int counts[2],
                                         double* values) const {
  EvalEquationF(i, box, counts, values, nullptr, nullptr);
}
double VekMathSystem3x3sImp::EvalEquationF(int i, double u, double v) const { return surface_[i]->Eval(u, v); }
double VekMathSystem3x3sImp::EvalFirstDerivUEquationF(int i, double u, double v) const {
  return surface_[i]->EvalFirstDerivX(u, v);
}
double VekMathSystem3x3sImp::EvalFirstDerivVEquationF(int i, double u, double v) const {
  return surface_[i]->EvalFirstDerivY(u, v);
}

VekMathInterval VekMathSystem3x3sImp::EvalEquationG(int i, const VekMathInterval& w) const {
  return curve_[i]->Eval(w);
}
void VekMathSystem3x3sImp::EvalEquationG(int i, const VekMathInterval& w, int n, double* values, double* derivs) const {
  // As for the surface grids, a null array clears its bit.
  curve_[i]->Eval(w, n, (values ? VekEvalValue : 0) | (derivs ? VekEvalFirst : 0), values, derivs, nullptr);
}
void VekMathSystem3x3sImp::EvalEquationG(int i, const VekMathInterval& w, int n, double* values) const {
  EvalEquationG(i, w, n, values, nullptr);
}
double VekMathSystem3x3sImp::EvalEquationG(int i, double w) const { return curve_[i]->Eval(w); }
double VekMathSystem3x3sImp::EvalFirstDerivEquationG(int i, double w) const { return curve_[i]->EvalFirstDeriv(w); }
double VekMathSystem3x3sImp::EvalSecondDerivEquationG(int i, double w) const { return curve_[i]->EvalSecondDeriv(w); }

void VekMathSystem3x3sImp::EvalF(double u, double v, int option, double* F, double* Fu, double* Fv, double* Fuu,
                                 double* Fuv, double* Fvv) const {
  // An absent output has to stay null: null plus an offset would look like a real array to the
  // coordinate function.
  const auto at = [](double* array, int i) { return array ? array + i : nullptr; };
  for (int i = 0; i < 3; ++i)
    surface_[i]->Eval(u, v, option, at(F, i), at(Fu, i), at(Fv, i), at(Fuu, i), at(Fuv, i), at(Fvv, i));
}
void VekMathSystem3x3sImp::EvalG(double w, int option, double* G, double* dG, double* d2G) const {
  const auto at = [](double* array, int i) { return array ? array + i : nullptr; };
  for (int i = 0; i < 3; ++i) curve_[i]->Eval(w, option, at(G, i), at(dG, i), at(d2G, i));
}
