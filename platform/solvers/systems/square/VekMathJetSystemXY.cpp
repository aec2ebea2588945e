/*
 * Routes the evaluation methods of a two-equation system to the single EvalJet of a derived class,
 * through Get for one entry or EvalOne for several, asking for no higher order than is needed.
 */
#include "VekMathJetSystemXY.h"

#include "VekEvalOptions.h"

double VekMathJetSystemXY::Get(double u, double v, int equation, int index) const {
  double jet[6];
  EvalJet(u, v, equation, index == 0 ? 0 : index < 3 ? 1 : 2, jet);
  return jet[index];
}

void VekMathJetSystemXY::EvalOne(double u, double v, int equation, int mode, double* const out[6]) const {
  double jet[6];
  // The highest requested order wins: VekEvalValue with VekEvalSecond asks for order 2, yet the
  // first derivatives are not handed out.
  EvalJet(u, v, equation, mode & VekEvalSecond ? 2 : mode & VekEvalFirst ? 1 : 0, jet);
  constexpr int kBits[6] = {VekEvalValue, VekEvalFirst, VekEvalFirst, VekEvalSecond, VekEvalSecond, VekEvalSecond};
  // A null output is skipped.
  for (int i = 0; i < 6; ++i)
    if (mode & kBits[i] && out[i]) *out[i] = jet[i];
}

void VekMathJetSystemXY::EvalF(double u, double v, int mode, double* f, double* fu, double* fv, double* fuu,
                               double* fuv, double* fvv) const {
  double* const out[6] = {f, fu, fv, fuu, fuv, fvv};
  EvalOne(u, v, 0, mode, out);
}

void VekMathJetSystemXY::EvalG(double u, double v, int mode, double* g, double* gu, double* gv, double* guu,
                               double* guv, double* gvv) const {
  double* const out[6] = {g, gu, gv, guu, guv, gvv};
  EvalOne(u, v, 1, mode, out);
}
