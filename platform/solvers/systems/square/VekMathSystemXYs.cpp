/*
 * Evaluates two equations that are each a function of x minus a function of y. The derivatives in
 * u therefore come from the first function alone, those in v from the second with its sign turned,
 * and the mixed derivative is zero. Single points go through EvalJet and grids through
 * EvaluateGrid, which both apply this rule and must stay in step.
 */
#include "VekMathSystemXYs.h"

#include <cstring>
#include <vector>

#include "VekMathFunctionX.h"
#include "VekMathInterval2D.h"
#include "VekMathParts.h"

VekMathSystemXYs::VekMathSystemXYs(VekSoftwareConfiguration* configuration, const VekMathFunctionX* f1,
                                   const VekMathFunctionX* g1, const VekMathFunctionX* f2, const VekMathFunctionX* g2,
                                   const VekTolerance& tolerance, const VekMathAttrList* attributes)
    : VekMathJetSystemXY(configuration, tolerance, attributes), f_{f1, f2}, g_{g1, g2} {
  // Walks over the addresses of the members, so that a null can be replaced in the member itself
  // and later evaluations need no test.
  for (const VekMathFunctionX** f : {&f_[0], &g_[0], &f_[1], &g_[1]})
    if (!*f) complete_ = false, VekMathGetNeutralPart(*f);
  if (!complete_) VekOzmnull();
}

const char* VekMathSystemXYs::IsA() const { return "VekMathSystemXYs"; }
bool VekMathSystemXYs::IsAKindOf(const char* name) const {
  return (name && std::strcmp(name, "VekMathSystemXYs") == 0) || VekMathSystemXY::IsAKindOf(name);
}
// Both groups of the mask mean derivatives of functions of one variable, which are always available, natively or not.
bool VekMathSystemXYs::IsOption(int mask) const { return (mask & ~kVekEvalKnown) == 0; }

void VekMathSystemXYs::EvalJet(double u, double v, int equation, int order, double jet[6]) const {
  constexpr int kModes[] = {VekEvalValue, VekEvalUpToFirst, VekEvalUpToSecond};
  // Orders that are not asked for keep these zeros, so the jet can be filled completely: with
  // order 0 the slots 1 to 5 become zero.
  double f[3] = {0, 0, 0}, g[3] = {0, 0, 0};
  f_[equation]->Eval(u, kModes[order], f, f + 1, f + 2);
  g_[equation]->Eval(v, kModes[order], g, g + 1, g + 2);
  // With f = {5, 2, 6} and g = {3, 4, 8} the jet is {2, 2, -4, 6, 0, -8}.
  jet[0] = f[0] - g[0];
  jet[1] = f[1], jet[2] = -g[1];
  jet[3] = f[2], jet[4] = 0, jet[5] = -g[2];
}

// Each function is sampled along its own direction only.
static void EvaluateGrid(const VekMathFunctionX& f, const VekMathFunctionX& g, const VekMathInterval2D& box,
                         const int counts[2], int mode, double* value, double* du, double* dv, double* duu, double* duv,
                         double* dvv) {
  const int nu = counts[0], nv = counts[1];
  // Three blocks one after the other: values, first and second derivatives. With nu = 4, sample 1
  // has its value at a[1], its first derivative at a[5] and its second at a[9].
  std::vector<double> a(3 * static_cast<size_t>(nu)), b(3 * static_cast<size_t>(nv));
  f.Eval(box.GetX(), nu, mode, a.data(), a.data() + nu, a.data() + 2 * nu);
  g.Eval(box.GetY(), nv, mode, b.data(), b.data() + nv, b.data() + 2 * nv);
  size_t at = 0;
  // The outer loop runs over u, so sample (i, k) lands at i * nv + k: with nv = 3, sample (2, 1)
  // is at 7. A 10 x 20 grid needs 10 samples of f and 20 of g, not 200 of both.
  for (int i = 0; i < nu; ++i)
    for (int k = 0; k < nv; ++k, ++at) {
      if (mode & VekEvalValue && value) value[at] = a[i] - b[k];
      if (mode & VekEvalFirst && du) du[at] = a[nu + i];
      if (mode & VekEvalFirst && dv) dv[at] = -b[nv + k];
      if (mode & VekEvalSecond && duu) duu[at] = a[2 * nu + i];
      if (mode & VekEvalSecond && duv) duv[at] = 0;
      if (mode & VekEvalSecond && dvv) dvv[at] = -b[2 * nv + k];
    }
}

void VekMathSystemXYs::EvalF(const VekMathInterval2D& box, const int counts[2], int mode, double* f, double* fu,
                             double* fv, double* fuu, double* fuv, double* fvv) const {
  EvaluateGrid(*f_[0], *g_[0], box, counts, mode, f, fu, fv, fuu, fuv, fvv);
}
void VekMathSystemXYs::EvalG(const VekMathInterval2D& box, const int counts[2], int mode, double* g, double* gu,
                             double* gv, double* guu, double* guv, double* gvv) const {
  EvaluateGrid(*f_[1], *g_[1], box, counts, mode, g, gu, gv, guu, guv, gvv);
}
