#include "VekMathSystemXYc.h"

#include "VekMathFunctionXY.h"
#include "VekMathInterval2D.h"
#include "VekMathParts.h"

VekMathSystemXYc::VekMathSystemXYc(VekSoftwareConfiguration* configuration, const VekMathFunctionXY* f1,
                                   const VekMathFunctionXY* f2, const VekTolerance& tolerance,
                                   const VekMathAttrList* attributes)
    : VekMathSystemXY(configuration, tolerance, attributes), functions_{f1, f2} {
  for (const VekMathFunctionXY*& f : functions_)
    if (!f) complete_ = false, VekMathGetNeutralPart(f);
  if (!complete_) VekOzmnull();
}

const char* VekMathSystemXYc::IsA() const { return "VekMathSystemXYc"; }
// Functions of two variables always offer their derivatives, natively or not.
bool VekMathSystemXYc::IsOption(int mask) const { return (mask & ~0x77) == 0; }

void VekMathSystemXYc::EvalF(const VekMathInterval2D& box, const int counts[2], int mode, double* f, double* fu,
                             double* fv, double* fuu, double* fuv, double* fvv) const {
  functions_[0]->EvalGrid(box, counts, mode, f, fu, fv, fuu, fuv, fvv);
}
void VekMathSystemXYc::EvalF(double u, double v, int mode, double* f, double* fu, double* fv, double* fuu, double* fuv,
                             double* fvv) const {
  functions_[0]->Eval(u, v, mode, f, fu, fv, fuu, fuv, fvv);
}
double VekMathSystemXYc::EvalF(double u, double v) const { return functions_[0]->Eval(u, v); }
double VekMathSystemXYc::EvalFirstDerivFX(double u, double v) const { return functions_[0]->EvalFirstDerivX(u, v); }
double VekMathSystemXYc::EvalFirstDerivFY(double u, double v) const { return functions_[0]->EvalFirstDerivY(u, v); }
double VekMathSystemXYc::EvalSecondDerivFX2(double u, double v) const { return functions_[0]->EvalSecondDerivX2(u, v); }
double VekMathSystemXYc::EvalSecondDerivFXY(double u, double v) const { return functions_[0]->EvalSecondDerivXY(u, v); }
double VekMathSystemXYc::EvalSecondDerivFY2(double u, double v) const { return functions_[0]->EvalSecondDerivY2(u, v); }

void VekMathSystemXYc::EvalG(const VekMathInterval2D& box, const int counts[2], int mode, double* g, double* gu,
                             double* gv, double* guu, double* guv, double* gvv) const {
  functions_[1]->EvalGrid(box, counts, mode, g, gu, gv, guu, guv, gvv);
}
void VekMathSystemXYc::EvalG(double u, double v, int mode, double* g, double* gu, double* gv, double* guu, double* guv,
                             double* gvv) const {
  functions_[1]->Eval(u, v, mode, g, gu, gv, guu, guv, gvv);
}
double VekMathSystemXYc::EvalG(double u, double v) const { return functions_[1]->Eval(u, v); }
double VekMathSystemXYc::EvalFirstDerivGX(double u, double v) const { return functions_[1]->EvalFirstDerivX(u, v); }
double VekMathSystemXYc::EvalFirstDerivGY(double u, double v) const { return functions_[1]->EvalFirstDerivY(u, v); }
double VekMathSystemXYc::EvalSecondDerivGX2(double u, double v) const { return functions_[1]->EvalSecondDerivX2(u, v); }
double VekMathSystemXYc::EvalSecondDerivGXY(double u, double v) const { return functions_[1]->EvalSecondDerivXY(u, v); }
double VekMathSystemXYc::EvalSecondDerivGY2(double u, double v) const { return functions_[1]->EvalSecondDerivY2(u, v); }
