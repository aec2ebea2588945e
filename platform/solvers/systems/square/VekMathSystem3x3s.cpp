/*
 * Handles three equations of the form F(u, v) = G(w), with x = (u, v, w). A subclass supplies the
 * sides one equation at a time; EvalF and EvalG gather them, and Eval joins them into the residual
 * F - G and its Jacobian. Derivatives that a subclass leaves out come from central differences of
 * the values. EvalGrid samples the two sides apart and combines them, and FindRootNearSingularity
 * compares their interval bounds to discard boxes.
 */
#include "VekMathSystem3x3s.h"

#include <cfloat>
#include <cstring>
#include <vector>

#include "VekEvalOptions.h"
#include "VekMathDifferenceJacobian.h"
#include "VekMathInterval.h"
#include "VekMathIntervalND.h"
#include "VekMathNxNFullMatrix.h"
#include "VekTolerance.h"

namespace {

// The option bit by which a subclass declares that its interval versions of F and G give real
// bounds.
constexpr int kEnclosures = 16;

// The last coordinate is high itself, so rounding cannot move the grid off the border. A single
// sample sits at low, which also avoids dividing by n - 1 = 0.
double Coordinate(double low, double high, int i, int n) {
  if (n == 1) return low;
  return i + 1 == n ? high : low + i * (high - low) / (n - 1);
}

template <class Value>
double Difference(const VekTolerance& tolerance, double x, Value value) {
  const double h = VekMathDifferenceStep(x, tolerance.Scale());
  // x + h and x - h are rounded, so the quotient uses the distance really taken instead of 2h.
  const double high = x + h, low = x - h;
  return (value(high) - value(low)) / (high - low);
}

// The whole line: no bound is known.
const VekMathInterval kUnknown(-DBL_MAX, DBL_MAX);

}  // namespace

VekMathSystem3x3s::VekMathSystem3x3s(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                                     const VekMathAttrList* attributes)
    : VekMathSystem(configuration, tolerance, 3, attributes) {
  // SystemProblem passes this on, and Newton's method then weighs the three equations together.
  areOfOneKind_ = true;
}

const char* VekMathSystem3x3s::IsA() const { return "VekMathSystem3x3s"; }
bool VekMathSystem3x3s::IsAKindOf(const char* name) const {
  return (name && std::strcmp(name, "VekMathSystem3x3s") == 0) || VekMathSystem::IsAKindOf(name);
}
// True when no bit outside VekEvalValue is asked for. A subclass with derivatives or enclosures of
// its own must widen this.
bool VekMathSystem3x3s::IsOption(int option) const { return (option & ~VekEvalValue) == 0; }

// The whole line overlaps every finite bound of G, so this default excludes no box.
VekMathInterval VekMathSystem3x3s::EvalEquationF(int, const VekMathInterval&, const VekMathInterval&) const {
  return kUnknown;
}
// Samples one equation on the grid with v fastest: the point (a, b) is stored at a * counts[1] +
// b, so counts {3, 4} put (2, 1) at 9. An override must keep this order, because EvalGrid relies
// on it. Null arrays are skipped.
void VekMathSystem3x3s::EvalEquationF(int i, const VekMathIntervalND& box, const int counts[2], double* values,
                                      double* derivU, double* derivV) const {
  size_t at = 0;
  for (int a = 0; a < counts[0]; ++a)
    for (int b = 0; b < counts[1]; ++b, ++at) {
      const double u = Coordinate(box.GetMin(0), box.GetMax(0), a, counts[0]);
      const double v = Coordinate(box.GetMin(1), box.GetMax(1), b, counts[1]);
      if (values) values[at] = EvalEquationF(i, u, v);
      if (derivU) derivU[at] = EvalFirstDerivUEquationF(i, u, v);
      if (derivV) derivV[at] = EvalFirstDerivVEquationF(i, u, v);
    }
}
void VekMathSystem3x3s::EvalEquationF(int i, const VekMathIntervalND& box, const int counts[2], double* values) const {
  EvalEquationF(i, box, counts, values, nullptr, nullptr);
}
double VekMathSystem3x3s::EvalEquationF(int, double, double) const { return 0; }
double VekMathSystem3x3s::EvalFirstDerivUEquationF(int i, double u, double v) const {
  return Difference(*tolerance_, u, [&](double x) { return EvalEquationF(i, x, v); });
}
double VekMathSystem3x3s::EvalFirstDerivVEquationF(int i, double u, double v) const {
  return Difference(*tolerance_, v, [&](double y) { return EvalEquationF(i, u, y); });
}

VekMathInterval VekMathSystem3x3s::EvalEquationG(int, const VekMathInterval&) const { return kUnknown; }
void VekMathSystem3x3s::EvalEquationG(int i, const VekMathInterval& w, int n, double* values, double* derivs) const {
  for (int a = 0; a < n; ++a) {
    const double at = Coordinate(w.GetMin(), w.GetMax(), a, n);
    if (values) values[a] = EvalEquationG(i, at);
    if (derivs) derivs[a] = EvalFirstDerivEquationG(i, at);
  }
}
void VekMathSystem3x3s::EvalEquationG(int i, const VekMathInterval& w, int n, double* values) const {
  EvalEquationG(i, w, n, values, nullptr);
}
double VekMathSystem3x3s::EvalEquationG(int, double) const { return 0; }
double VekMathSystem3x3s::EvalFirstDerivEquationG(int i, double w) const {
  return Difference(*tolerance_, w, [&](double x) { return EvalEquationG(i, x); });
}
// Differences the first derivative. Where that is itself the default, this is a difference of
// differences and loses more digits.
double VekMathSystem3x3s::EvalSecondDerivEquationG(int i, double w) const {
  return Difference(*tolerance_, w, [&](double x) { return EvalFirstDerivEquationG(i, x); });
}

// An array is written when its option bit is set and its pointer is not null; the others stay
// untouched.
void VekMathSystem3x3s::EvalF(double u, double v, int option, double* F, double* Fu, double* Fv, double* Fuu,
                              double* Fuv, double* Fvv) const {
  for (int i = 0; i < 3; ++i) {
    if (option & VekEvalValue && F) F[i] = EvalEquationF(i, u, v);
    if (option & VekEvalFirst && Fu) Fu[i] = EvalFirstDerivUEquationF(i, u, v);
    if (option & VekEvalFirst && Fv) Fv[i] = EvalFirstDerivVEquationF(i, u, v);
    if (option & VekEvalSecond && Fuu)
      Fuu[i] = Difference(*tolerance_, u, [&](double x) { return EvalFirstDerivUEquationF(i, x, v); });
    // The mixed derivative is the change of Fu along v, so it uses the step of v.
    if (option & VekEvalSecond && Fuv)
      Fuv[i] = Difference(*tolerance_, v, [&](double y) { return EvalFirstDerivUEquationF(i, u, y); });
    if (option & VekEvalSecond && Fvv)
      Fvv[i] = Difference(*tolerance_, v, [&](double y) { return EvalFirstDerivVEquationF(i, u, y); });
  }
}

void VekMathSystem3x3s::EvalG(double w, int option, double* G, double* dG, double* d2G) const {
  for (int i = 0; i < 3; ++i) {
    if (option & VekEvalValue && G) G[i] = EvalEquationG(i, w);
    if (option & VekEvalFirst && dG) dG[i] = EvalFirstDerivEquationG(i, w);
    if (option & VekEvalSecond && d2G) d2G[i] = EvalSecondDerivEquationG(i, w);
  }
}

void VekMathSystem3x3s::Eval(const double* x, double* f, VekMathNxNFullMatrix* J) {
  double F[3], Fu[3], Fv[3], G[3], dG[3];
  // Derivatives are evaluated only when J is given, which leaves Fu, Fv and dG unset otherwise.
  const int option = J ? 3 : 1;
  EvalF(x[0], x[1], option, F, Fu, Fv);
  EvalG(x[2], option, G, dG, nullptr);
  for (int i = 0; i < 3; ++i) {
    if (f) f[i] = F[i] - G[i];
    if (!J) continue;
    J->SetCoef(i, 0, Fu[i]);
    J->SetCoef(i, 1, Fv[i]);
    // The residual is F - G, hence the minus sign in the column of w.
    J->SetCoef(i, 2, -dG[i]);
  }
}
void VekMathSystem3x3s::Eval(const double* x, double* f) { Eval(x, f, nullptr); }
// Both short forms lead to the joint evaluation, so values and Jacobian come from the same F and
// G.
void VekMathSystem3x3s::EvalJacobian(const double* x, VekMathNxNFullMatrix* J) { Eval(x, nullptr, J); }

// The two sides are sampled apart: a grid of n^3 points costs n^2 + n evaluations.
void VekMathSystem3x3s::EvalGrid(const int* counts, const double* low, const double* high, double* f, double* J) {
  // F holds nine blocks of nF numbers, three an equation: value, u derivative, v derivative. G
  // holds six blocks of nG: value and derivative. Equation 1 thus has blocks 3 to 5 of F and 2 to
  // 3 of G. With 8 samples an unknown, an equation needs 64 + 8 samples for 512 points.
  const size_t nF = static_cast<size_t>(counts[0]) * counts[1], nG = static_cast<size_t>(counts[2]);
  std::vector<double> F(9 * nF), G(6 * nG);
  const double bounds[4] = {low[0], high[0], low[1], high[1]};
  const VekMathIntervalND box(2, bounds);
  for (int i = 0; i < 3; ++i) {
    EvalEquationF(i, box, counts, &F[3 * i * nF], &F[(3 * i + 1) * nF], &F[(3 * i + 2) * nF]);
    EvalEquationG(i, VekMathInterval(low[2], high[2]), counts[2], &G[2 * i * nG], &G[(2 * i + 1) * nG]);
  }
  // a runs over the pairs (u, v) and b over w, so the last unknown runs fastest, as callers of
  // EvalGrid expect. f and J must both have room for all points.
  for (size_t a = 0; a < nF; ++a)
    for (size_t b = 0; b < nG; ++b, f += 3, J += 9)
      for (int i = 0; i < 3; ++i) {
        f[i] = F[3 * i * nF + a] - G[2 * i * nG + b];
        J[3 * i] = F[(3 * i + 1) * nF + a];
        J[3 * i + 1] = F[(3 * i + 2) * nF + a];
        J[3 * i + 2] = -G[(2 * i + 1) * nG + b];
      }
}

// A root needs F = G in all three equations, so one pair of disjoint intervals rules out the box:
// F in [1, 2] and G in [3, 4] keep F - G at or below -1. Intervals that just touch do not exclude
// it, as a root may lie there. This holds only if the bounds enclose all values over the box.
bool VekMathSystem3x3s::FindRootNearSingularity(const VekMathIntervalND& box) {
  if (!IsOption(kEnclosures)) return false;
  for (int i = 0; i < 3; ++i) {
    const VekMathInterval F = EvalEquationF(i, box.GetInterval(0), box.GetInterval(1));
    const VekMathInterval G = EvalEquationG(i, box.GetInterval(2));
    if (F.GetMin() > G.GetMax() || F.GetMax() < G.GetMin()) return true;
  }
  return false;
}
