/*
 * Poses two functions of x and y as the two equations of a solver. The constructor sees to it that
 * both entries of functions_ can be called, so the evaluators use them without a null test. Grids
 * are passed on whole to EvalGrid, while single points go through EvalJet.
 */
#include "VekMathSystemXYc.h"

#include "VekMathFunctionXY.h"
#include "VekMathInterval2D.h"
#include "VekMathParts.h"

VekMathSystemXYc::VekMathSystemXYc(VekSoftwareConfiguration* configuration, const VekMathFunctionXY* f1,
                                   const VekMathFunctionXY* f2, const VekTolerance& tolerance,
                                   const VekMathAttrList* attributes)
    : VekMathJetSystemXY(configuration, tolerance, attributes), functions_{f1, f2} {
  // The loop variable refers to the array entry itself, so a null entry can be replaced in place;
  // complete_ keeps the record that it was missing.
  for (const VekMathFunctionXY*& f : functions_)
    if (!f) complete_ = false, VekMathGetNeutralPart(f);
  if (!complete_) VekOzmnull();
}

const char* VekMathSystemXYc::IsA() const { return "VekMathSystemXYc"; }
// Functions of two variables always offer their derivatives, natively or not.
bool VekMathSystemXYc::IsOption(int mask) const { return (mask & ~kVekEvalKnown) == 0; }

void VekMathSystemXYc::EvalF(const VekMathInterval2D& box, const int counts[2], int mode, double* f, double* fu,
                             double* fv, double* fuu, double* fuv, double* fvv) const {
  functions_[0]->EvalGrid(box, counts, mode, f, fu, fv, fuu, fuv, fvv);
}
void VekMathSystemXYc::EvalG(const VekMathInterval2D& box, const int counts[2], int mode, double* g, double* gu,
                             double* gv, double* guu, double* guv, double* gvv) const {
  functions_[1]->EvalGrid(box, counts, mode, g, gu, gv, guu, guv, gvv);
}

void VekMathSystemXYc::EvalJet(double u, double v, int equation, int order, double jet[6]) const {
  // Indexed by order, which must be 0, 1 or 2. The jet is laid out as value, u, v, uu, uv, vv.
  constexpr int kModes[] = {VekEvalValue, VekEvalUpToFirst, VekEvalUpToSecond};
  functions_[equation]->Eval(u, v, kModes[order], jet, jet + 1, jet + 2, jet + 3, jet + 4, jet + 5);
}
