// Equations of blends know their own derivatives.
#include <gtest/gtest.h>

#include <cmath>

#include "SplineSurface.h"
#include "TestModel.h"
#include "VekFormulaEquation.h"
#include "VekLine.h"
#include "VekMathPolynomX.h"
#include "VekNurbsSurface.h"
#include "VekPLine.h"
#include "VekTolerance.h"

namespace {

// (t, u, v, s, point): every condition that formulas are made of, on one curve with a face, one surface and one spine.
struct AllConditions {
  static constexpr int kUnknowns = 7;
  VekBlendSide curve, surface, spine;
  const VekMathFunctionX* law;
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekPlace<Real> edge = VekPlaceOnCurve(curve, x[0]), wall = VekPlaceOnSurface(surface, x + 1),
                         along = VekPlaceOnCurve(spine, x[3]);
    const Real radius = VekEvalLaw(*law, x[3]);
    VekTouches(VekCentreAbove(wall, radius), radius, edge, f);
    f[2] = VekLiesAcross(along, wall.P);
    VekCoincide(VekCentreAcross(along, wall, radius), edge.N + VekTriple<Real>{{x[4], x[5], x[6]}}, f + 3);
  }
};

struct Equation : VekFormulaEquation<AllConditions> {
  using VekFormulaEquation::EvalBend;
  using VekFormulaEquation::VekFormulaEquation;
};

}  // namespace

TEST(BlendFormulas, KnowTheirDerivatives) {
  const TestModel model;
  VekSurface* const hill = MakeSplineSurface(
      model.factory,
      [](double u, double v) { return VekMathPoint(100 * u, 80 * v, 9 * std::sin(5 * u) * std::cos(4 * v)); }, 100, 80);
  const VekPLine* const ridge = model.factory->CreatePLine(hill->CreateParam(10, 12), hill->CreateParam(70, 55), hill);
  const VekLine* const spine = model.factory->CreateLine(VekMathPoint(0, 0, 5), VekMathPoint(90, 40, 12));
  constexpr double kRadii[] = {6, 0.05, 0.002};
  const VekMathPolynomX law(2, kRadii);
  constexpr int n = AllConditions::kUnknowns;
  Equation equation(model.newest, model.factory->GetToleranceObject(),
                    {VekBlendSide(ridge).OnFace(ridge, -1), VekBlendSide(hill, -1), VekBlendSide(spine), &law});

  const double at[n] = {0.4, 41, 33, 0.5, 3, 2, 1}, way[n] = {0.3, -0.4, 0.5, 0.2, 0.1, -0.3, 0.6};
  constexpr double kStep = 1e-3;
  const auto eval = [&](double part, int unknown, double* f) {
    double x[n];
    for (int k = 0; k < n; ++k) x[k] = at[k] + part * kStep * (unknown < 0 ? way[k] : k == unknown);
    equation.Eval(x, f);
  };
  VekMathNxNFullMatrix J(n);
  double f[n], before[n], behind[n], bend[n];
  equation.Eval(at, f, &J);
  for (int k = 0; k < n; ++k) {
    eval(-1, k, before), eval(1, k, behind);
    for (int i = 0; i + 1 < n; ++i)
      EXPECT_NEAR(J.GetCoef(i, k), (behind[i] - before[i]) / (2 * kStep), 1e-5) << i << " by " << k;
  }
  eval(-1, -1, before), eval(1, -1, behind);
  ASSERT_TRUE(equation.EvalBend(at, way, bend));
  for (int i = 0; i + 1 < n; ++i) EXPECT_NEAR(bend[i], (before[i] - 2 * f[i] + behind[i]) / (kStep * kStep), 1e-5) << i;
}
