/*
 * Derives the single values and the combined evaluation of an equation from one call of EvalJet,
 * and turns the polynomial form of a function into that of its derivative.
 */
#include "VekProfileEquation.h"

#include <algorithm>

#include "VekMathBernstein.h"
#include "VekMathBernsteinKernel.h"
#include "VekMathInterval.h"

bool VekProfileEquation::IsAKindOf(const char* name) const {
  return SameName(name, IsA()) || VekMathBasisFunctionX::IsAKindOf(name);
}

double VekProfileEquation::Eval(const double& t) const {
  double value;
  EvalJet(t, 0, &value);
  return value;
}

double VekProfileEquation::EvalFirstDeriv(const double& t) const {
  double jet[2];
  EvalJet(t, 1, jet);
  return jet[1];
}

double VekProfileEquation::EvalSecondDeriv(const double& t) const {
  double jet[3];
  EvalJet(t, 2, jet);
  return jet[2];
}

void VekProfileEquation::Eval(const double& t, int options, double* f, double* df, double* d2f) const {
  double jet[3];
  // The highest derivative asked for sets the order: options 5 need a jet of order 2, though the
  // first derivative is not handed out.
  EvalJet(t, options & 4 ? 2 : options & 2 ? 1 : 0, jet);
  if (options & 1 && f) *f = jet[0];
  if (options & 2 && df) *df = jet[1];
  if (options & 4 && d2f) *d2f = jet[2];
}

bool VekProfileEquation::Differentiate(const VekMathInterval& interval, double factor, VekMathBernstein& form) {
  const int n = form.degree;
  if (!form.IsPolynomial() || !(interval.Length() > 0)) return false;
  VekBernstein::Derivative(form.num, n, form.num);
  form.degree = std::max(n - 1, 0);
  form.error *= std::max(1, 2 * n * n);  // Markov's inequality, for an error that is itself smooth
  // The form's own variable runs from 0 to 1, so that over an interval of length 2 the derivative
  // halves.
  form.Scale(factor / interval.Length());
  return true;
}
