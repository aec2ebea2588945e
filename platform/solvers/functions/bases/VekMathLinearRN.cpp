/*
 * Evaluates a constant plus a weighted sum of n variables and passes the same sum on to Bernstein
 * forms. The derivatives do not depend on x: the gradient is the coefficient array itself and the
 * Hessian is zero. Both Compose overloads end in the template Sum, which inserts one inner form
 * per variable.
 */
#include "VekMathLinearRN.h"

#include <algorithm>

#include "VekMathBernstein.h"
#include "VekMathBernsteinXY.h"

VekMathLinearRN::VekMathLinearRN(int n, const double* coefficients, double constant)
    : VekMathFunctionRN(n), coefficients_(coefficients, n), constant_(constant) {}

bool VekMathLinearRN::IsAKindOf(const char* name) const {
  return SameName(name, "VekMathLinearRN") || VekMathFunctionRN::IsAKindOf(name);
}

double VekMathLinearRN::Eval(const double* x) const {
  // Coefficients 2 and 3 with constant 1 give 1 + 8 + 15 = 24 at x = (4, 5).
  double sum = constant_;
  for (int i = 0; i < coefficients_.Size(); ++i) sum += coefficients_[i] * x[i];
  return sum;
}

void VekMathLinearRN::Eval(const double* x, int options, double* f, double* gradient, double* hessian) const {
  const int n = coefficients_.Size();
  if (options & VekEvalValue && f) *f = Eval(x);
  if (options & VekEvalFirst && gradient) std::copy_n(coefficients_.Data(), n, gradient);
  // The Hessian is a dense block, so the caller must provide room for n * n values.
  if (options & VekEvalSecond && hessian) std::fill_n(hessian, n * n, 0.0);
}

double VekMathLinearRN::EvalFirstDeriv(const int& i, const double*) const { return coefficients_[i]; }

double VekMathLinearRN::EvalSecondDeriv(const int&, const int&, const double*) const { return 0.0; }

VekMathFunctionRN* VekMathLinearRN::Duplicate() const { return new VekMathLinearRN(*this); }

template <class Form>
static bool Sum(int n, const double* coefficients, double constant, const Form* inner, Form& out) {
  // Resets out before Add accumulates into it. If an Add fails, out keeps a partial sum and must
  // not be used.
  out.SetConstant(constant);
  for (int i = 0; i < n; ++i)
    if (!out.Add(inner[i], coefficients[i])) return false;
  return true;
}

bool VekMathLinearRN::Compose(const VekMathBernstein* inner, VekMathBernstein& out) const {
  return Sum(coefficients_.Size(), coefficients_.Data(), constant_, inner, out);
}

bool VekMathLinearRN::Compose(const VekMathBernsteinXY* inner, VekMathBernsteinXY& out) const {
  return Sum(coefficients_.Size(), coefficients_.Data(), constant_, inner, out);
}
