#include "VekMathSystemXYs.h"

#include <cstring>
#include <vector>

#include "VekMathFunctionX.h"
#include "VekMathInterval2D.h"
#include "VekMathParts.h"

VekMathSystemXYs::VekMathSystemXYs(VekSoftwareConfiguration* configuration, const VekMathFunctionX* f1,
                                   const VekMathFunctionX* g1, const VekMathFunctionX* f2, const VekMathFunctionX* g2,
                                   const VekTolerance& tolerance, const VekMathAttrList* attributes)
    : VekMathSystemXY(configuration, tolerance, attributes), f_{f1, f2}, g_{g1, g2} {
  for (const VekMathFunctionX** f : {&f_[0], &g_[0], &f_[1], &g_[1]})
    if (!*f) complete_ = false, VekMathGetNeutralPart(*f);
  if (!complete_) VekOzmnull();
}

const char* VekMathSystemXYs::IsA() const { return "VekMathSystemXYs"; }
bool VekMathSystemXYs::IsAKindOf(const char* name) const {
  return (name && std::strcmp(name, "VekMathSystemXYs") == 0) || VekMathSystemXY::IsAKindOf(name);
}
// Both groups of the mask mean derivatives of functions of one variable, which are always available, natively or not.
bool VekMathSystemXYs::IsOption(int mask) const { return (mask & ~0x77) == 0; }

namespace {

void Evaluate(const VekMathFunctionX& f, const VekMathFunctionX& g, double u, double v, int mode, double* value,
              double* du, double* dv, double* duu, double* duv, double* dvv) {
  double a[3] = {0, 0, 0}, b[3] = {0, 0, 0};
  f.Eval(u, mode, a, a + 1, a + 2);
  g.Eval(v, mode, b, b + 1, b + 2);
  if (mode & 1 && value) *value = a[0] - b[0];
  if (mode & 2 && du) *du = a[1];
  if (mode & 2 && dv) *dv = -b[1];
  if (mode & 4 && duu) *duu = a[2];
  if (mode & 4 && duv) *duv = 0;
  if (mode & 4 && dvv) *dvv = -b[2];
}

// Each function is sampled along its own direction only.
void EvaluateGrid(const VekMathFunctionX& f, const VekMathFunctionX& g, const VekMathInterval2D& box,
                  const int counts[2], int mode, double* value, double* du, double* dv, double* duu, double* duv,
                  double* dvv) {
  const int nu = counts[0], nv = counts[1];
  std::vector<double> a(3 * static_cast<size_t>(nu)), b(3 * static_cast<size_t>(nv));
  f.Eval(box.GetX(), nu, mode, a.data(), a.data() + nu, a.data() + 2 * nu);
  g.Eval(box.GetY(), nv, mode, b.data(), b.data() + nv, b.data() + 2 * nv);
  size_t at = 0;
  for (int i = 0; i < nu; ++i)
    for (int k = 0; k < nv; ++k, ++at) {
      if (mode & 1 && value) value[at] = a[i] - b[k];
      if (mode & 2 && du) du[at] = a[nu + i];
      if (mode & 2 && dv) dv[at] = -b[nv + k];
      if (mode & 4 && duu) duu[at] = a[2 * nu + i];
      if (mode & 4 && duv) duv[at] = 0;
      if (mode & 4 && dvv) dvv[at] = -b[2 * nv + k];
    }
}

}  // namespace

void VekMathSystemXYs::EvalF(const VekMathInterval2D& box, const int counts[2], int mode, double* f, double* fu,
                             double* fv, double* fuu, double* fuv, double* fvv) const {
  EvaluateGrid(*f_[0], *g_[0], box, counts, mode, f, fu, fv, fuu, fuv, fvv);
}
void VekMathSystemXYs::EvalF(double u, double v, int mode, double* f, double* fu, double* fv, double* fuu, double* fuv,
                             double* fvv) const {
  Evaluate(*f_[0], *g_[0], u, v, mode, f, fu, fv, fuu, fuv, fvv);
}
double VekMathSystemXYs::EvalF(double u, double v) const { return f_[0]->Eval(u) - g_[0]->Eval(v); }
double VekMathSystemXYs::EvalFirstDerivFX(double u, double) const { return f_[0]->EvalFirstDeriv(u); }
double VekMathSystemXYs::EvalFirstDerivFY(double, double v) const { return -g_[0]->EvalFirstDeriv(v); }
double VekMathSystemXYs::EvalSecondDerivFX2(double u, double) const { return f_[0]->EvalSecondDeriv(u); }
double VekMathSystemXYs::EvalSecondDerivFXY(double, double) const { return 0; }
double VekMathSystemXYs::EvalSecondDerivFY2(double, double v) const { return -g_[0]->EvalSecondDeriv(v); }

void VekMathSystemXYs::EvalG(const VekMathInterval2D& box, const int counts[2], int mode, double* g, double* gu,
                             double* gv, double* guu, double* guv, double* gvv) const {
  EvaluateGrid(*f_[1], *g_[1], box, counts, mode, g, gu, gv, guu, guv, gvv);
}
void VekMathSystemXYs::EvalG(double u, double v, int mode, double* g, double* gu, double* gv, double* guu, double* guv,
                             double* gvv) const {
  Evaluate(*f_[1], *g_[1], u, v, mode, g, gu, gv, guu, guv, gvv);
}
double VekMathSystemXYs::EvalG(double u, double v) const { return f_[1]->Eval(u) - g_[1]->Eval(v); }
double VekMathSystemXYs::EvalFirstDerivGX(double u, double) const { return f_[1]->EvalFirstDeriv(u); }
double VekMathSystemXYs::EvalFirstDerivGY(double, double v) const { return -g_[1]->EvalFirstDeriv(v); }
double VekMathSystemXYs::EvalSecondDerivGX2(double u, double) const { return f_[1]->EvalSecondDeriv(u); }
double VekMathSystemXYs::EvalSecondDerivGXY(double, double) const { return 0; }
double VekMathSystemXYs::EvalSecondDerivGY2(double, double v) const { return -g_[1]->EvalSecondDeriv(v); }
