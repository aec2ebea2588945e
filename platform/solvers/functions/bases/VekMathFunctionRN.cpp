/*
 * Supplies the defaults for functions of n variables, so that a class need only provide its value
 * at a point. The combined evaluation calls the single ones, and these take central differences of
 * the value or, for second derivatives, of a first derivative the class computes itself.
 * Minimization and composition are passed on to other classes.
 */
#include "VekMathFunctionRN.h"

#include <algorithm>
#include <cmath>

#include "VekMathCompositionRN.h"
#include "VekMathDifferences.h"
#include "VekMathInterval.h"
#include "VekMathMinimizerRN.h"
#include "VekMathSmallArray.h"
#include "VekTolerance.h"

using namespace VekMathDifferences;

// A null tolerance is replaced here because GetTolerance and the difference steps dereference the
// pointer without a check.
VekMathFunctionRN::VekMathFunctionRN(int nbVariables, VekSoftwareConfiguration* config, const VekTolerance* tolerance)
    : _NbVariables(nbVariables), _Config(config), _TolObject(tolerance ? tolerance : &VekGetDefaultTolerance()) {}

bool VekMathFunctionRN::IsAKindOf(const char* name) const {
  return SameName(name, "VekMathFunctionRN") || VekMathFunctionGeneral::IsAKindOf(name);
}

int VekMathFunctionRN::GetNumberOfVariables() const { return _NbVariables; }

const VekTolerance& VekMathFunctionRN::GetTolerance() const { return *_TolObject; }

void VekMathFunctionRN::Eval(const double* x, int options, double* f, double* gradient, double* hessian) const {
  if (options & VekEvalValue && f) *f = Eval(x);
  if (options & VekEvalFirst && gradient)
    for (int i = 0; i < _NbVariables; ++i) gradient[i] = EvalFirstDeriv(i, x);
  // Symmetry is assumed: only j <= i is computed and then mirrored, so 3 variables take 6 calls
  // instead of 9.
  if (options & VekEvalSecond && hessian)
    for (int i = 0; i < _NbVariables; ++i)
      for (int j = 0; j <= i; ++j)
        hessian[i * _NbVariables + j] = hessian[j * _NbVariables + i] = EvalSecondDeriv(i, j, x);
}

double VekMathFunctionRN::EvalFirstDeriv(const int& i, const double* x) const {
  VekMathSmallArray<double, 8> p(x, _NbVariables);
  // Each call starts again from x[i], so offsets do not accumulate, and the other coordinates keep
  // their values. The scale keeps the step above 0 at x[i] = 0; with scale 1 and x[i] = 50 it is
  // 0.05.
  const auto along = [&](double d) { return p[i] = x[i] + d, Eval(p.Data()); };
  return First(along, 0, kValueStep * std::max(_TolObject->Scale(), std::fabs(x[i])));
}

double VekMathFunctionRN::EvalSecondDeriv(const int& i, const int& j, const double* x) const {
  VekMathSmallArray<double, 8> p(x, _NbVariables);
  const double size = std::max(_TolObject->Scale(), std::fabs(x[j]));
  // A first derivative of the class's own needs only one differencing and so allows the finer
  // step.
  if (VekMathNativeOptions(*this) & 2)
    return First([&](double d) { return p[j] = x[j] + d, EvalFirstDeriv(i, p.Data()); }, 0, kDerivativeStep * size);
  // Differences of differences take 4 * 4 = 16 values. The outer step is ten times the usual one
  // because it divides the rounding error left by the inner differences. The qualified call uses
  // the value-based version even if a class overrides it.
  if (i != j)
    return First([&](double d) { return p[j] = x[j] + d, VekMathFunctionRN::EvalFirstDeriv(i, p.Data()); }, 0,
                 10.0 * kValueStep * size);
  const auto along = [&](double d) { return p[i] = x[i] + d, Eval(p.Data()); };
  return Second(along, 0, kValueStep * size);
}

VekMathInterval VekMathFunctionRN::Eval(const VekMathIntervalND&) const { return VekMathInterval(); }

VekMathInterval VekMathFunctionRN::EvalFirstDeriv(const int&, const VekMathIntervalND&) const {
  return VekMathInterval();
}

VekMathInterval VekMathFunctionRN::EvalSecondDeriv(const int&, const int&, const VekMathIntervalND&) const {
  return VekMathInterval();
}

VekMathDiagnostic VekMathFunctionRN::Minimize(const VekMathIntervalND& box, VekMathSetOfPointsND& startsThenMinima,
                                              const VekMathAttrList* attributes, VekSoftwareConfiguration*) const {
  return VekMinimizerRN::Minimize(*this, box, startsThenMinima, attributes);
}

// The caller must delete the result, and keep f and the inner functions alive as long as it is
// used.
VekMathFunctionX* VekMathFunctionRN::CreateCompositionX(const VekMathFunctionRN* f, int n,
                                                        const VekMathFunctionX* const* inner) {
  return new VekMathCompositionRNToX(f, n, inner);
}

VekMathFunctionXY* VekMathFunctionRN::CreateCompositionXY(const VekMathFunctionRN* f, int n,
                                                          const VekMathFunctionXY* const* inner) {
  return new VekMathCompositionRNToXY(f, n, inner);
}

bool VekMathFunctionRN::Compose(const VekMathBernstein*, VekMathBernstein&) const { return false; }

bool VekMathFunctionRN::Compose(const VekMathBernsteinXY*, VekMathBernsteinXY&) const { return false; }
