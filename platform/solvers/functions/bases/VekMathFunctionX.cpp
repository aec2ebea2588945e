/*
 * Supplies the defaults for functions of one variable, built up from the value at a point.
 * Derivatives are central differences of the highest order that the class computes itself, as
 * VekMathNativeOptions reports it, and images over an interval are estimated from samples of the
 * matching point evaluation. An override of one point evaluation therefore also improves the
 * results that rest on it. Solving, optimizing and integrating are handed to separate engines.
 */
#include "VekMathFunctionX.h"

#include <algorithm>
#include <cmath>

#include "MinimizeFunctionX.h"
#include "VekMathAttrScaleOption.h"
#include "VekMathBernstein.h"
#include "VekMathBernsteinKernel.h"
#include "VekMathCompositionX.h"
#include "VekMathDerivativeX.h"
#include "VekMathDifferences.h"
#include "VekMathEngineX.h"
#include "VekMathIntegrationFunctionX.h"
#include "VekMathInterval.h"
#include "VekTolerance.h"

using namespace VekMathDifferences;

namespace {

// The range of nine samples' interpolation, with a tenth of its width added: a fair estimate, no proof.
template <class G>
VekMathInterval EstimateImage(const G& g, const VekMathInterval& domain) {
  constexpr int n = 9;
  double samples[n], low = HUGE_VAL, high = -HUGE_VAL;
  for (int i = 0; i < n; ++i) {
    const double s = VekBernstein::LobattoPoint(n, i);
    // The last sample takes the upper end itself, since rounding in the sum could miss it or step
    // past it.
    samples[i] = g(i == n - 1 ? domain.GetMax() : domain.GetMin() + s * domain.Length());
    low = std::min(low, samples[i]), high = std::max(high, samples[i]);
  }
  double b[n];
  // The samples become a polynomial of degree 8 in Bernstein form. The values at the ends of its
  // monotone pieces then widen the range, which catches an extremum lying between two samples.
  VekBernstein::Interpolate(samples, nullptr, n, b);
  VekBernstein::Nodes nodes;
  VekBernstein::MonotonePieces(b, n - 1, -HUGE_VAL, HUGE_VAL, 1e-12 * (high - low), nodes);
  for (const VekBernstein::Node& node : nodes) low = std::min(low, node.value), high = std::max(high, node.value);
  // A range of 2 to 7 becomes 1.5 to 7.5. A constant function has width 0 and gets no margin.
  const double margin = 0.1 * (high - low);
  return VekMathInterval(low - margin, high + margin);
}

}  // namespace

bool VekMathFunctionX::IsAKindOf(const char* name) const {
  return SameName(name, "VekMathFunctionX") || VekMathFunctionGeneral::IsAKindOf(name);
}

int VekMathFunctionX::GetNumberOfVariables() const { return 1; }

// A class that routes its single evaluations through this one must override it, or the two would
// call each other without end.
void VekMathFunctionX::Eval(const double& t, int options, double* f, double* df, double* d2f) const {
  if (options & VekEvalValue && f) *f = Eval(t);
  if (options & VekEvalFirst && df) *df = EvalFirstDeriv(t);
  if (options & VekEvalSecond && d2f) *d2f = EvalSecondDeriv(t);
}

void VekMathFunctionX::Eval(const VekMathInterval& domain, int n, int options, double* f, double* df,
                            double* d2f) const {
  const double low = domain.GetMin(), high = domain.GetMax();
  for (int i = 0; i < n; ++i) {
    // The ends are taken exactly. Testing i == 0 first also covers n = 1, which yields just the
    // lower end and avoids dividing by 0. On [0, 10] with n = 5, i = 1 gives 2.5.
    const double t = i == 0 ? low : i == n - 1 ? high : low + (high - low) * i / (n - 1);
    // A null output has to stay null, because adding i would make it look like a requested one.
    Eval(t, options, f ? f + i : nullptr, df ? df + i : nullptr, d2f ? d2f + i : nullptr);
  }
}

VekMathInterval VekMathFunctionX::Eval(const VekMathInterval& t) const {
  return EstimateImage([this](double x) { return Eval(x); }, t);
}

void VekMathFunctionX::Eval(const VekMathInterval& t, int options, VekMathInterval* f, VekMathInterval* df,
                            VekMathInterval* d2f) const {
  if (options & VekEvalRange && f) *f = Eval(t);
  if (options & VekEvalFirstRange && df) *df = EvalFirstDeriv(t);
  if (options & VekEvalSecondRange && d2f) *d2f = EvalSecondDeriv(t);
}

double VekMathFunctionX::EvalFirstDeriv(const double& t) const {
  // The step grows with the square root of t: with a unit of 1 it is 0.001 up to |t| = 1 and 0.01
  // at t = 100.
  return First([this](double x) { return Eval(x); }, t, Step(*this, t, kValueStep));
}

// The point derivative is sampled at the ends of the interval too, and where it is a difference,
// it also takes values slightly outside.
VekMathInterval VekMathFunctionX::EvalFirstDeriv(const VekMathInterval& t) const {
  return EstimateImage([this](double x) { return EvalFirstDeriv(x); }, t);
}

double VekMathFunctionX::EvalSecondDeriv(const double& t) const {
  // One differencing of a native slope loses less to rounding than a second difference of values,
  // which divides by the square of the step. Hence the step of 1e-4 here and 1e-3 below.
  if (VekMathNativeOptions(*this) & VekEvalFirst)
    return First([this](double x) { return EvalFirstDeriv(x); }, t, Step(*this, t, kDerivativeStep));
  return Second([this](double x) { return Eval(x); }, t, Step(*this, t, kValueStep));
}

VekMathInterval VekMathFunctionX::EvalSecondDeriv(const VekMathInterval& t) const {
  return EstimateImage([this](double x) { return EvalSecondDeriv(x); }, t);
}

// Starts from the highest native order. The more often it must difference, the wider the step,
// from 1e-4 through 1e-3 to 1e-2, because rounding is divided by a higher power of it. The last
// case reaches two steps to either side of t.
double VekMathFunctionX::EvalThirdDeriv(const double& t) const {
  const int native = VekMathNativeOptions(*this);
  if (native & VekEvalSecond)
    return First([this](double x) { return EvalSecondDeriv(x); }, t, Step(*this, t, kDerivativeStep));
  if (native & VekEvalFirst)
    return Second([this](double x) { return EvalFirstDeriv(x); }, t, Step(*this, t, kValueStep));
  return Third([this](double x) { return Eval(x); }, t, Step(*this, t, kThirdStep));
}

VekMathInterval VekMathFunctionX::EvalThirdDeriv(const VekMathInterval& t) const {
  return EstimateImage([this](double x) { return EvalThirdDeriv(x); }, t);
}

VekMathInterval VekMathFunctionX::ComputeOptimalImage(const VekMathInterval& domain, const VekTolerance& tolerance,
                                                      const VekMathAttrScaleOption* option,
                                                      VekSoftwareConfiguration*) const {
  return VekEngineX::Image(*this, domain, tolerance, option);
}

// A plain duplicate is enough only for a function that refers to no others; one made of parts must
// override this to copy them as well.
VekMathFunctionX* VekMathFunctionX::DeepDuplicate() const { return Duplicate(); }

// The tolerance is ignored here, so a class whose copy should use it must override this method. An
// override of DeepDuplicate alone is still honoured.
VekMathFunctionX* VekMathFunctionX::DeepDuplicateWithTol(const VekTolerance*) const { return DeepDuplicate(); }

VekMathDiagnostic VekMathFunctionX::Solve(const VekMathInterval& domain, VekMathSetOfPointsND& roots,
                                          const VekMathAttrList* attributes, VekSoftwareConfiguration*) const {
  return VekEngineX::Solve(*this, domain, roots, attributes);
}

VekMathDiagnostic VekMathFunctionX::Minimize(const VekMathInterval& domain, VekMathSetOfPointsND& minima,
                                             const VekMathAttrList* attributes, VekSoftwareConfiguration*) const {
  return VekEngineX::Minimize(*this, domain, minima, attributes, 1.0);
}

VekMathDiagnostic VekMathFunctionX::Maximize(const VekMathInterval& domain, VekMathSetOfPointsND& maxima,
                                             const VekMathAttrList* attributes, VekSoftwareConfiguration*) const {
  // Maxima of f are minima of -f, so the sign -1.0 lets both methods share one search.
  return VekEngineX::Minimize(*this, domain, maxima, attributes, -1.0);
}

double VekMathFunctionX::Integrate(const VekMathInterval& fromTo, double absoluteTolerance) const {
  // This 0 is what the caller gets if the integration writes nothing; no status is returned with
  // the result.
  double result = 0.0;
  VekMathIntegrationFunctionX(nullptr, *this)
      .Integration(fromTo.GetMin(), fromTo.GetMax(), absoluteTolerance, result, nullptr);
  return result;
}

// The caller owns the returned function and must delete it.
VekMathFunctionX* VekMathFunctionX::CreateDeriv() const { return new VekMathDerivativeX(this); }

// The output is left untouched, so callers must test the result before using it.
bool VekMathFunctionX::GetBernstein(const VekMathInterval&, VekMathBernstein&) const { return false; }

const VekTolerance& VekMathFunctionX::GetTolerance() const { return VekGetDefaultTolerance(); }

// Step reads this option to learn which power of the tolerance's scale serves as the unit of t.
void VekMathFunctionX::GetScaleOption(VekMathAttrScaleOption& out) const { out = VekMathAttrScaleOption(1, 1); }

VekMathFunctionX* VekMathFunctionX::CreateCompositionX(const VekMathFunctionX* outer, const VekMathFunctionX* inner) {
  return new VekMathCompositionX(outer, inner);
}

VekMathFunctionX* VekMathFunctionX::CreateCompositionXDel(VekMathFunctionX* outer, VekMathFunctionX* inner) {
  return new VekMathCompositionX(outer, inner, true);
}
