/*
 * Serves each evaluation from a single jet, for numbers and intervals alike, and hands out just
 * the parts that the options name.
 */
#include "VekMathAnalyticFunctionX.h"

namespace {

// The highest order asked by the low bits (1, 2, 4) or the bits 16, 32, 64.
int Order(int options) { return options & VekEvalSecond ? 2 : options & VekEvalFirst ? 1 : 0; }

template <class T>
void Hand(int options, const T* jet, T* f, T* df, T* d2f) {
  // A null output is skipped even when its bit is set.
  if (options & VekEvalValue && f) *f = jet[0];
  if (options & VekEvalFirst && df) *df = jet[1];
  if (options & VekEvalSecond && d2f) *d2f = jet[2];
}

}  // namespace

void VekMathAnalyticFunctionX::Eval(const double& t, int options, double* f, double* df, double* d2f) const {
  if (!(options & VekEvalUpToSecond)) return;
  double jet[4];
  EvalJet(t, Order(options), jet);
  Hand(options, jet, f, df, d2f);
}

void VekMathAnalyticFunctionX::Eval(const VekMathInterval& t, int options, VekMathInterval* f, VekMathInterval* df,
                                    VekMathInterval* d2f) const {
  // Range bits move onto the plain ones: 16 | 64 becomes 1 | 4, so the jet goes to order 2 and df
  // stays untouched.
  options >>= 4;
  if (!(options & VekEvalUpToSecond)) return;
  VekMathInterval jet[4];
  EvalJet(t, Order(options), jet);
  Hand(options, jet, f, df, d2f);
}
